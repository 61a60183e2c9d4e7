// The web pages behind an answer. Where there is no room for all their names, the longest are cut.
import QtQuick
import Orvane

Row {
    id: chips

    required property IslandModel island
    required property var sources
    // The width that all full names need.
    property real wanted: 0
    // The largest width for one name.
    property real most: 0

    function share() {
        const widths = []
        for (let i = 0; i < pages.count; ++i) widths.push(pages.itemAt(i)?.implicitWidth ?? 0)
        const gaps = spacing * Math.max(widths.length - 1, 0)
        wanted = widths.reduce((sum, width) => sum + width, gaps)

        let rest = width - gaps
        widths.sort((a, b) => a - b)
        most = widths.reduce((most, width, i) => {
            const share = rest / (widths.length - i)
            rest -= Math.min(width, share)
            return share
        }, 0)
    }
    onWidthChanged: share()

    spacing: 6

    Repeater {
        id: pages
        model: chips.sources
        onItemAdded: chips.share()

        PressArea {
            id: page
            required property var modelData
            required property int index

            width: Math.min(implicitWidth, Math.floor(chips.most))
            label: modelData.address
            tipped: true
            contentItem: OrvaneChip {
                text: page.modelData.domain
                icon: "arrow.up.right"
                lit: page.lit
            }
            onClicked: chips.island.openSource(index)
        }
    }
}
