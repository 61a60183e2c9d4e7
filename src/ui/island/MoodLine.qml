// The mood as a thin line of light, for an island that is hardly larger than the notch.
import QtQuick
import Orvane

MoodLight {
    height: 9
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/moodline.frag.qsb"
}
