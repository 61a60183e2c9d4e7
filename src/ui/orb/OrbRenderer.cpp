#include "ui/orb/OrbRenderer.h"

#include <algorithm>
#include <cmath>

namespace orvane {

void OrbRenderer::advance(double seconds, const Signs& signs) {
    // After a pause, the movement goes on where it was.
    float step = float(std::min(seconds, 0.1));
    float loudness = std::min(signs.loudness, 1.f);
    // The loudness rises at once and falls slowly.
    m_audio += (loudness - m_audio) * (loudness > m_audio ? 0.6f : 0.12f);
    m_thinking += (float(signs.isThinking) - m_thinking) * std::min(3 * step, 1.f);
    bool isLively = m_thinking > 0.01f || m_audio > 0.02f || signs.isSpeaking;

    constexpr double movesOn = 20;
    m_calm = isLively ? 0 : m_calm + step;
    float pace = m_calm < movesOn ? 1 : 0;
    m_pace += (pace - m_pace) * std::min(3 * step, 1.f);
    if (pace == 0 && m_pace < 0.02f) m_pace = 0;
    m_clock += step * m_pace * (signs.reducesMotion ? 0.35f : 1);

    m_framesPerSecond = signs.isModelBusy ? 24 : isLively && !signs.reducesMotion ? 60 : 30;
}

void OrbRenderer::measure(int side) {
    m_picture = QImage(side, side, QImage::Format_ARGB32_Premultiplied);
    size_t pixels = size_t(side) * size_t(side);
    for (auto* values : {&m_across, &m_down, &m_near, &m_cover}) values->resize(pixels);
    float middle = float(side) / 2, radius = middle - 1;
    for (size_t i = 0; i < pixels; ++i) {
        float x = (float(i % size_t(side)) + 0.5f - middle) / radius;
        float y = (float(i / size_t(side)) + 0.5f - middle) / radius;
        float off = std::hypot(x, y);
        m_across[i] = x;
        m_down[i] = y;
        m_near[i] = std::sqrt(std::max(1 - off * off, 0.f));
        m_cover[i] = std::clamp((1 - off) * radius + 0.5f, 0.f, 1.f);
    }
}

namespace {

// Values that all pixels of a picture share.
struct Moment {
    // The rotation of the ball.
    float cosine, sine, cosineTilt, sineTilt;
    // The positions of the lights on their paths, in turns.
    float first, second, third;
    float bend, light;
    // The light in the middle: cyan for the voice, violet for thinking.
    float voice, thought;
};

// The sine of an angle in turns, accurate to a thousandth.
inline float wave(float turns) {
    float part = turns - float(int(turns + 1024) - 1024) - 0.5f;
    float rough = 16 * part * std::abs(part) - 8 * part;
    return rough * (0.775f + 0.225f * std::abs(rough));
}

struct Light {
    float strength, hue;
};

// The lights that cross this place on the ball.
inline Light lightAt(float x, float y, float z, const Moment& now) {
    float u = now.cosine * x + now.sine * z;
    float v = now.sine * now.sineTilt * x + now.cosineTilt * y - now.cosine * now.sineTilt * z;
    float w = now.sineTilt * y + now.cosineTilt * (now.cosine * z - now.sine * x);
    float bentU = u + now.bend * wave(v * 0.45f + now.first);
    float bentV = v + now.bend * wave(w * 0.5f - now.second);
    float bentW = w + now.bend * wave(u * 0.42f + now.third);
    float sum =
        wave(bentU * 0.42f + bentV * 0.3f + now.second) + wave(bentW * 0.5f - bentU * 0.22f - now.first);
    float near = std::max(1 - 0.9f * std::abs(sum), 0.f);
    return {near * near * near, 0.5f + 0.5f * wave(bentV * 0.35f + now.third)};
}

struct Color {
    float red, green, blue;
};
constexpr Color violet{0.62f, 0.52f, 1}, blue{0.42f, 0.70f, 1}, cyan{0.45f, 0.9f, 1},
    glass{0.07f, 0.08f, 0.18f};

inline uint32_t level(float light, float cover) {
    // Bright places keep their colour.
    float soft = 1.05f * light / (0.55f + 0.62f * light);
    return uint32_t(int(std::min(soft, 1.f) * cover + 0.5f));
}

// Where the pixels of a line lie on the ball.
struct Places {
    const float *across, *down, *near, *cover;
};

// One line of the picture. Newer processors draw eight pixels of it at a time.
#ifdef __x86_64__
__attribute__((target_clones("avx2", "default")))
#endif
void drawLine(Places places, uint32_t* line, int count, const Moment& moment) {
    const auto [across, down, near, cover] = places;
    const Moment now = moment;
    for (int i = 0; i < count; ++i) {
        float x = across[i], y = down[i], z = near[i];
        Light front = lightAt(x, y, z, now), back = lightAt(x, y, -z, now);
        front.strength *= (0.35f + 0.65f * z) * now.light;
        back.strength *= 0.35f * now.light;
        float voice = z * z * now.voice, thought = z * z * now.thought;
        float edge = (1 - z) * (1 - z);
        edge *= edge * (0.55f - 0.2f * y);
        // The reflection of a window in the glass.
        float shine = std::max((0.72f * z - 0.34f * x - 0.61f * y - 0.935f) * 15, 0.f);
        shine *= shine * 0.45f;
        float shade = 0.85f - 0.35f * y;

        auto channel = [&](float glass, float violet, float blue, float cyan) {
            return glass * shade + (blue + (violet - blue) * front.hue) * front.strength
                   + (violet + (cyan - violet) * back.hue) * back.strength + cyan * voice + violet * thought
                   + (0.6f * blue + 0.4f * violet) * edge + shine;
        };
        float opacity = 255 * cover[i];
        line[i] = uint32_t(int(opacity + 0.5f)) << 24
                  | level(channel(glass.red, violet.red, blue.red, cyan.red), opacity) << 16
                  | level(channel(glass.green, violet.green, blue.green, cyan.green), opacity) << 8
                  | level(channel(glass.blue, violet.blue, blue.blue, cyan.blue), opacity);
    }
}

} // namespace

const QImage& OrbRenderer::draw(int side) {
    if (m_picture.width() != side) measure(side);
    // Speech is much quieter than the loudest sound that a microphone takes.
    float voice = std::min(m_audio * 9, 1.f);
    float turn = m_clock * 0.22f, tilt = 0.5f + 0.12f * std::sin(m_clock * 0.31f);
    Moment now{.cosine = std::cos(turn),
               .sine = std::sin(turn),
               .cosineTilt = std::cos(tilt),
               .sineTilt = std::sin(tilt),
               .first = std::fmod(m_clock * 0.07f, 1.f),
               .second = std::fmod(m_clock * 0.053f, 1.f),
               .third = std::fmod(m_clock * 0.041f, 1.f),
               .bend = 0.4f + 0.24f * voice + 0.12f * m_thinking,
               .light = 0.85f + 0.5f * voice + 0.25f * m_thinking,
               .voice = 0.07f + 0.4f * voice,
               .thought = 0.03f + 0.22f * m_thinking};
    for (int y = 0; y < side; ++y) {
        auto from = size_t(y) * size_t(side);
        drawLine({&m_across[from], &m_down[from], &m_near[from], &m_cover[from]},
                 reinterpret_cast<uint32_t*>(m_picture.scanLine(y)), side, now);
    }
    return m_picture;
}

} // namespace orvane
