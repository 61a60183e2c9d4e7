// The picture of the orb: a ball of dark glass in which lights run, brighter while Orvane works and while it hears a voice.
// The processor draws it, alike with and without a graphics card. Any one thread.
//
//     renderer.advance(0.03, {.loudness = 0.1f});
//     painter.drawImage(at, renderer.draw(122));
#pragma once

#include <QImage>

#include <vector>

namespace orvane {

class OrbRenderer {
public:
    // What it lets one see.
    struct Signs {
        // Of the person's voice, 0 to 1.
        float loudness = 0;
        bool isThinking = false;
        bool isSpeaking = false;
        // A model needs the computer.
        bool isModelBusy = false;
        bool reducesMotion = false;
    };

    // The next picture, so many seconds after the last one.
    void advance(double seconds, const Signs& signs);
    // Until the one after it.
    int framesPerSecond() const { return m_framesPerSecond; }
    // All pictures from now on are the same, until there is a sign of life.
    bool isAtRest() const { return m_pace == 0; }
    // It moves for a while, as when it is first seen.
    void wake() { m_calm = 0; }

    // So many pixels each way. The picture is good until the next call.
    const QImage& draw(int side);

    float clock() const { return m_clock; }
    float audio() const { return m_audio; }
    float thinking() const { return m_thinking; }

private:
    void measure(int side);

    float m_clock = 40;
    float m_audio = 0;
    float m_thinking = 0;
    // How fast it moves, up to 1, and for how many seconds nothing has happened.
    float m_pace = 1;
    double m_calm = 0;
    int m_framesPerSecond = 30;

    QImage m_picture;
    // Of each pixel: where it lies on the ball, and how much of it the ball covers.
    std::vector<float> m_across, m_down, m_near, m_cover;
};

} // namespace orvane
