// Plain words on a panel that follows the desktop's scheme.
import QtQuick
import Orvane

PlainText {
    // For what matters less.
    property bool pale

    color: pale ? OrvaneTheme.paleInk : OrvaneTheme.ink
}
