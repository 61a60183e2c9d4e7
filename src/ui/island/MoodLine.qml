// The same light as a thin line, for an island that is little more than the notch.
import QtQuick
import Orvane

MoodLight {
    height: 9
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/moodline.frag.qsb"
}
