// Plain text on a panel that follows the desktop's scheme.
import QtQuick
import Orvane

PlainText {
    // For less important text.
    property bool pale

    color: pale ? OrvaneTheme.paleInk : OrvaneTheme.ink
}
