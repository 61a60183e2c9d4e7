// The main movement: a spring of 0.42 s that swings over a little, and keeps its speed when the goal moves.
import QtQuick
import Orvane

SpringAnimation {
    // The animation steps every 16 ms: (2π / 0.42 s)² · 0.016 s, and 2 · 0.78 · (2π / 0.42 s) · 0.016 s.
    spring: 3.58
    damping: 0.373
    epsilon: 0.25
}
