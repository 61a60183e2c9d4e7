// The content of the island's window.
import QtQuick
import Orvane

IslandView {
    id: panel

    required property ChatModel chat

    onBadgeChanged: if (Window.window) Window.window.badge = badge
    // Hides the empty window, which would otherwise still cost time.
    onPresentChanged: if (Window.window) Window.window.visible = present

    chatCard: Component {
        ChatView {
            island: panel.island
            chat: panel.chat
        }
    }
}
