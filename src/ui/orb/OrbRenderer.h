// Draws the orb: a ball of dark glass with moving lights, which are brighter while Orvane works or hears a voice. The
// processor draws it, so it looks the same without a graphics card. Any one thread.
//
//     renderer.advance(0.03, {.loudness = 0.1f});
//     painter.drawImage(at, renderer.draw(122));
#pragma once

#include <QImage>

#include <vector>

namespace orvane {

class OrbRenderer {
public:
    // What the orb shows of Orvane.
    struct Signs {
        // The loudness of the person's voice, 0 to 1.
        float loudness = 0;
        bool isThinking = false;
        bool isSpeaking = false;
        // A model is computing, so the orb draws fewer pictures.
        bool isModelBusy = false;
        bool reducesMotion = false;
    };

    void advance(double seconds, const Signs& signs);
    // The rate until the next `advance`.
    int framesPerSecond() const { return m_framesPerSecond; }
    // All pictures are the same until something happens.
    bool isAtRest() const { return m_pace == 0; }
    // Makes the orb move for a while, as when it first appears.
    void wake() { m_calm = 0; }

    // `side` is in pixels. The picture is valid until the next call.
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
    // For each pixel: where it lies on the ball, and how much of it the ball covers.
    std::vector<float> m_across, m_down, m_near, m_cover;
};

} // namespace orvane
