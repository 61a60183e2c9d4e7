// The cards of the island. A new card comes in while the old one leaves unchanged.
import QtQuick
import Orvane

Item {
    id: stage

    required property IslandModel island
    required property Component chat
    // The present height of the island. The stage already has its final height.
    required property real seenHeight

    readonly property var kinds: ({
        Chat: chat,
        Listening: listening,
        Working: working,
        Result: result,
        Question: question,
        Approval: approval,
        Error: error,
        TrackBanner: trackBanner,
        Peek: peek,
        Notice: notice,
        ModelDownload: modelDownload,
        Track: track,
    })
    property Place front: placeA

    Connections {
        target: stage.island
        function onCardChanged() { stage.show(stage.island.currentCard()) }
    }
    Component.onCompleted: show(island.currentCard())

    function show(card) {
        if (!front.card || front.card.key !== card.key) {
            front.leave()
            front = front === placeA ? placeB : placeA
            front.enter(card)
        } else {
            front.card = card
        }
    }

    component Place: Loader {
        id: place

        property var card
        // 0 in its place, 1 before it comes and after it has left.
        property real away: 1

        x: (stage.width - width) / 2
        opacity: 1 - away
        scale: OrvaneTheme.reduceMotion ? 1 : 1 - 0.03 * away
        transformOrigin: Item.Top
        enabled: stage.front === place

        layer.enabled: away > 0 && away < 1 && !OrvaneTheme.reduceMotion && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: ShaderEffect {
            readonly property real blur: 6 * place.away
            readonly property size area: Qt.size(width, height)
            fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/soften.frag.qsb"
        }

        function enter(card) {
            place.card = card
            width = Qt.binding(() => stage.width)
            // The chat grows with the island, because its field stays at the lower edge.
            height = Qt.binding(() => card.kind === "Chat" ? stage.seenHeight : stage.height)
            sourceComponent = stage.kinds[card.kind] ?? null
            away = 0
            // The chat opens by a key, not under the pointer.
            if (card.kind !== "Chat") first.begin()
        }
        function leave() {
            // Keeps the size, because the stage is about to take that of the next card.
            width = width
            height = height
            away = 1
        }

        FirstMoments { id: first }

        Behavior on away {
            NumberAnimation {
                duration: OrvaneTheme.reduceMotion ? 150 : 260
                easing.type: Easing.OutCubic
                onRunningChanged: if (!running && place.away === 1) place.sourceComponent = null
            }
        }
    }
    readonly property real measured: front.item ? front.item.implicitHeight : 0
    onMeasuredChanged: island.setCardContentHeight(measured)

    Place { id: placeA }
    Place { id: placeB }

    Component { id: listening; ListeningRow { island: stage.island } }
    Component { id: working; WorkingRow { island: stage.island; card: parent.card } }
    Component { id: result; ResultCard { island: stage.island; card: parent.card } }
    Component { id: question; QuestionCard { island: stage.island; card: parent.card } }
    Component { id: approval; ApprovalCard { island: stage.island; card: parent.card } }
    Component { id: error; ErrorRow { island: stage.island; card: parent.card } }
    Component { id: trackBanner; TrackBanner { card: parent.card } }
    Component { id: peek; PeekRow { island: stage.island } }
    Component { id: notice; NoticeCard { island: stage.island; card: parent.card } }
    Component { id: modelDownload; ModelDownloadRow { card: parent.card } }
    Component { id: track; TrackIndicator { island: stage.island; card: parent.card } }
}
