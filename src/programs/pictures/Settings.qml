// The window of the settings, tall enough for a whole pane.
import Orvane

SettingsView {
    width: 840
    height: 1250
}
