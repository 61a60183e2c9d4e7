// A page of the setup that is a form.
import QtQuick
import Orvane

Item {
    id: step

    required property string title
    required property string subtitle
    required property FormModel form

    StepHeader {
        id: header
        x: (parent.width - width) / 2
        width: 590
        title: step.title
        subtitle: step.subtitle
        bottomPadding: 4
    }
    FormView {
        anchors { top: header.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        form: step.form
        margin: (width - 590) / 2
    }
}
