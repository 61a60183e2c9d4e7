#include "platform/linux/LinuxHandPose.h"

#include "base/Error.h"
#include "base/Files.h"

#include <QRectF>

#include <algorithm>
#include <cmath>

namespace orvane {

static QByteArray model(const char* name) {
    auto bytes = Files::read(QString(HAND_MODELS "/") + name);
    if (!bytes) throw Error(QString("The model for hands is missing: ") + name);
    return *bytes;
}

LinuxHandPose::Models::Models() : palms(model("palms.tflite")), joints(model("landmarks.tflite")) {}

void LinuxHandPose::forget() {
    m_view.forget();
    m_region.reset();
    m_lostAt.reset();
    m_rest = 0;
}

std::optional<HandJoints> LinuxHandPose::detect(const CameraPicture& picture) {
    if (!m_models) m_models = std::make_unique<Models>();
    // Finding palms takes eight times as long as finding joints: with no hand in view, we search five times a second.
    constexpr int restAfterSearch = 5;
    if (!m_region && m_rest > 0) {
        --m_rest;
        return {};
    }
    // In an unchanged picture, the last result still holds.
    if (m_view.isSame(picture)) return m_joints;
    if (!m_region) {
        m_region = findPalm(picture);
        if (!m_region) {
            m_rest = restAfterSearch;
            m_joints.reset();
            m_view.remember(picture, QRect(0, 0, picture.width, picture.height));
            return {};
        }
    }
    auto lookedAt = *m_region;
    m_joints = findJoints(picture, lookedAt);
    // If the region has moved, a second look at the same view finds the joints better.
    if (m_region && m_region->isNear(lookedAt)) {
        m_view.remember(picture, m_region->bounds());
    } else {
        m_view.forget();
    }
    return m_joints;
}

static double probability(float value) { return 1 / (1 + std::exp(-double(value))); }

namespace {

struct Palm {
    double score = 0;
    QRectF box;
    QPointF wrist, knuckle;
};

} // namespace

// The shared part of two boxes, from 0 to 1.
static double overlap(const QRectF& one, const QRectF& other) {
    auto area = [](const QRectF& box) { return box.width() * box.height(); };
    double shared = area(one & other);
    return shared / (area(one) + area(other) - shared);
}

std::optional<HandRegion> LinuxHandPose::findPalm(const CameraPicture& picture) {
    constexpr int size = 192;
    auto whole = HandRegion::whole(picture);
    auto& network = m_models->palms;
    whole.draw(picture, size, network.input());
    network.run();

    // The network's answers are relative to the middle of each cell of two grids, several for each cell.
    std::vector<Palm> palms;
    size_t index = 0;
    for (auto [cells, looks] : {std::pair(24, 2), std::pair(12, 6)}) {
        for (int look = 0; look < cells * cells * looks; ++look, ++index) {
            double score = probability(network.output(1)[index]);
            if (score < 0.5) continue;
            int cell = look / looks;
            QPointF from((cell % cells + 0.5) / cells, (cell / cells + 0.5) / cells);
            // The middle, width and height, and seven points.
            auto found = network.output(0).subspan(index * 18, 18);
            auto pair = [&](size_t at) { return QPointF(found[at], found[at + 1]) / size; };
            QRectF box(QPointF(), QSizeF(pair(2).x(), pair(2).y()));
            box.moveCenter(from + pair(0));
            palms.push_back({.score = score, .box = box, .wrist = from + pair(4), .knuckle = from + pair(8)});
        }
    }
    if (palms.empty()) return {};

    // One blurred picture often loses a hand: that must not give the pointer to another hand in view.
    auto rank = [&](const Palm& palm) {
        auto way = m_lostAt ? whole.inPicture(palm.box.center()) - m_lostAt->center : QPointF();
        bool isWhereItWas = m_lostAt && std::hypot(way.x(), way.y()) < m_lostAt->side / 2;
        return std::pair(isWhereItWas, palm.score);
    };
    auto best = *std::ranges::max_element(palms, {}, rank);

    // Several cells find the same palm: their weighted average counts.
    double weight = 0;
    QPointF center, corner, wrist, knuckle;
    for (const auto& palm : palms) {
        if (overlap(palm.box, best.box) < 0.3) continue;
        weight += palm.score;
        center += palm.score * palm.box.center();
        corner += palm.score * QPointF(palm.box.width(), palm.box.height());
        wrist += palm.score * palm.wrist;
        knuckle += palm.score * palm.knuckle;
    }
    double width = corner.x() / weight * whole.side, height = corner.y() / weight * whole.side;
    return HandRegion::aroundPalm(whole.inPicture(center / weight), height, std::max(width, height),
                                  whole.inPicture(wrist / weight), whole.inPicture(knuckle / weight));
}

std::optional<HandJoints> LinuxHandPose::findJoints(const CameraPicture& picture, const HandRegion& region) {
    constexpr int size = 224;
    auto& network = m_models->joints;
    region.draw(picture, size, network.input());
    network.run();
    float presence = network.output(1)[0];
    if (!(presence >= 0.5f)) {
        m_lostAt = region;
        m_region.reset();
        return {};
    }
    std::array<QPointF, 21> places;
    HandJoints joints;
    for (size_t joint = 0; joint < places.size(); ++joint) {
        auto found = network.output(0).subspan(joint * 3, 2);
        places[joint] = region.inPicture(QPointF(found[0], found[1]) / size);
        // The person sees themselves as in a mirror.
        QPointF seen(1 - places[joint].x() / picture.width, 1 - places[joint].y() / picture.height);
        joints[joint] = {.position = seen, .confidence = presence};
    }
    m_region = HandRegion::aroundJoints(places);
    return joints;
}

} // namespace orvane
