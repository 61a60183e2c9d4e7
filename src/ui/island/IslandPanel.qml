// What fills the island's window.
import QtQuick
import Orvane

IslandView {
    id: panel

    required property ChatModel chat

    onBadgeChanged: if (Window.window) Window.window.badge = badge
    // An empty window costs nothing only when it is gone.
    onPresentChanged: if (Window.window) Window.window.visible = present

    chatCard: Component {
        ChatView {
            island: panel.island
            chat: panel.chat
        }
    }
}
