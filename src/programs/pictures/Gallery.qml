// The icons in large and in usual sizes, and the controls.
import QtQuick
import Orvane

Rectangle {
    width: 1200
    height: 1390
    color: OrvaneTheme.surface

    readonly property var names: ["sparkles", "sparkle", "music.note", "play.fill", "stop.fill", "exclamationmark.triangle.fill", "exclamationmark.circle.fill", "checkmark.circle.fill", "hand.thumbsup.fill", "hand.raised.fill", "lock.fill", "key.fill", "wifi.slash", "macwindow.on.rectangle", "rectangle.dashed.badge.record", "accessibility", "keyboard", "keyboard.fill", "keyboard.badge.ellipsis", "mic", "mic.fill", "mic.slash.fill", "video.slash.fill", "waveform", "speaker.wave.2.fill", "speaker.slash.fill", "bubble.left", "bubble.left.fill", "bubble.left.and.bubble.right", "questionmark.bubble.fill", "doc.on.doc", "doc.text", "text.insert", "square.and.pencil", "clock.arrow.circlepath", "trash", "magnifyingglass", "circle.dotted", "checkmark", "xmark", "arrow.up", "arrow.down", "arrow.up.right", "chevron.up", "chevron.right", "circle", "envelope.fill", "phone.fill", "square.and.arrow.up.fill", "paperplane.fill", "paperclip", "person.fill", "person.2.fill", "person.fill.checkmark", "person.crop.circle.badge.questionmark", "network.slash", "macwindow", "video.fill", "hand.tap", "doc.text.magnifyingglass", "alarm.waves.left.and.right.fill"]

    Column {
        x: 20; y: 20
        spacing: 20

        Grid {
            columns: 11
            spacing: 4
            Repeater {
                model: names
                Rectangle {
                    required property string modelData
                    width: 100; height: 118
                    color: Qt.rgba(1, 1, 1, 0.04)
                    OrvaneIcon { x: 18; y: 8; name: modelData; size: 50; weight: Font.DemiBold }
                    Row {
                        x: 8; y: 80; spacing: 8
                        OrvaneIcon { name: modelData; size: 18; weight: Font.Normal; anchors.verticalCenter: parent.verticalCenter }
                        OrvaneIcon { name: modelData; size: 12.5; anchors.verticalCenter: parent.verticalCenter }
                        OrvaneIcon { name: modelData; size: 11; weight: Font.Bold; anchors.verticalCenter: parent.verticalCenter }
                        OrvaneIcon { name: modelData; size: 9; anchors.verticalCenter: parent.verticalCenter }
                    }
                    Text { x: 4; y: 104; width: 94; text: modelData; elide: Text.ElideMiddle; font: OrvaneTheme.caption(8.5); color: OrvaneTheme.textTertiary }
                }
            }
        }
        Row {
            spacing: 12
            Repeater {
                model: 24
                OrvaneIconBadge { required property int index; glyph: index; size: 34; tint: [OrvanePalette.gold, OrvanePalette.cyan, OrvanePalette.indigo, OrvanePalette.emerald, OrvanePalette.coral, OrvanePalette.amber, OrvanePalette.slate][index % 7] }
            }
        }
        Row {
            spacing: 12
            OrvaneIconBadge { glyph: OrvaneGlyph.Brand; size: 54; tint: OrvanePalette.gold }
            OrvaneIconBadge { glyph: OrvaneGlyph.Safety; size: 54; tint: OrvanePalette.emerald; dark: false }
            OrvaneChip { text: "sealed"; icon: "lock.fill"; color: OrvaneTheme.approval }
            OrvaneChip { text: "Offline"; icon: "wifi.slash"; color: Qt.rgba(1,1,1,.45) }
            OrvaneChip { text: "vnexpress.net"; icon: "arrow.up.right" }
            OrvaneChip { text: "VI"; color: OrvaneTheme.listening }
            OrvaneButton { title: "Để sau" }
            OrvaneButton { title: "Copy"; icon.name: "doc.on.doc"; iconOnly: true }
            OrvaneButton { title: "Insert"; icon.name: "text.insert" }
            OrvaneButton { title: "Ask more"; icon.name: "bubble.left"; tint: OrvaneTheme.listening; prominent: true }
            OrvaneButton { title: "Approve"; icon.name: "checkmark"; tint: OrvaneTheme.approval; prominent: true; enabled: false }
            IconButton { icon.name: "speaker.slash.fill"; label: "x"; color: OrvaneTheme.danger }
            IconButton { icon.name: "chevron.up"; label: "x" }
            ThinkingRing { }
            ThinkingRing { width: 40; height: 40 }
            LiveWaveBars { level: 0.05; color: OrvaneTheme.listening }
            EqualizerBars { color: OrvaneTheme.music }
        }
        Repeater {
            model: [true, false]
            Item {
                required property bool modelData
                width: 700; height: 130
                OrvaneGlassCanvasBackground { anchors.fill: parent; dark: modelData }
                Row {
                    x: 20; y: 20; spacing: 16
                    OrvaneGlassCard { dark: modelData; width: 180; height: 90 }
                    OrvaneGlassCard { dark: modelData; width: 180; height: 90; highlighted: true }
                    OrvaneGlassButton { dark: modelData; title: "Continue"; prominent: true }
                    OrvaneGlassButton { dark: modelData; title: "Để sau" }
                }
            }
        }
        Row {
            spacing: 30
            Text { text: "Orvane  Tiếng Việt: Đã gửi thư cho chị Nguyễn Thị Ánh Tuyết ỘỄẰ"; font: OrvaneTheme.body(13.5); color: OrvaneTheme.textPrimary }
            Text { text: "Title 13 Ưu tiên"; font: OrvaneTheme.title(13, -0.15); color: OrvaneTheme.textPrimary }
            Text { text: "caption 10.5 secondary"; font: OrvaneTheme.caption(10.5); color: OrvaneTheme.textSecondary }
            Text { text: "ls -la ~/Tài_liệu | grep đơn  125s"; font: OrvaneTheme.mono(12); color: OrvaneTheme.textPrimary }
            Text { text: "125s  ⌥ Space  Alt+Space"; font: OrvaneTheme.mono(10.5); color: OrvaneTheme.textTertiary }
        }
        Row {
            spacing: 12
            SentientEntityView { width: 122; height: 122 }
            SentientEntityView { width: 122; height: 122; orb: OrbModel { loudness: 0.07 } }
            SentientEntityView { width: 122; height: 122; orb: OrbModel { thinking: true } }
            SentientEntityView { width: 72; height: 72 }
        }
    }
}
