/*
 * Bends a rigged hand from a glb file into a given shape and paints it with a small software
 * renderer, so that the places of its joints are known exactly. The constructor loads corners,
 * triangles and joints once, and the const methods leave them alone. A drawing starts from a pose:
 * one matrix per joint for how far it is turned, and one that leads into the picture. The skin and
 * the reported joints go through the same pose, which keeps them together. Pixels count from the
 * top left of the unmirrored picture, joints from the bottom left of the mirrored one.
 */
#include "hands/DrawnHand.h"

#include "base/Files.h"
#include "base/JsonValue.h"

#include <cmath>
#include <cstring>

namespace orvane {

HandShape HandShape::between(const HandShape& from, const HandShape& to, double part) {
    HandShape shape;
    // Part 0 gives one, 1 the other; nothing clamps it. A turn from 0 to 75 degrees at 0.2 is 15.
    auto mix = [&](double one, double other) { return one + (other - one) * part; };
    for (size_t i = 0; i < shape.bends.size(); ++i) shape.bends[i] = mix(from.bends[i], to.bends[i]);
    shape.yaw = mix(from.yaw, to.yaw);
    shape.pitch = mix(from.pitch, to.pitch);
    shape.turn = mix(from.turn, to.turn);
    return shape;
}

// The file is a rigged hand: a skin of triangles, whose corners follow 25 joints. Its fingers point along -y, its palm
// looks along -x, its thumb lies at -z.
DrawnHand::DrawnHand() {
    auto file = Files::read(HANDS "/hand.glb").value();
    quint32 length;
    std::memcpy(&length, file.constData() + 12, 4);
    auto model = JsonValue::parse(file.mid(20, length)).value();
    auto entry = [&](JsonKey list, size_t index) -> const JsonValue& {
        return model[list].array()->at(index);
    };
    // A glb file has a header of 12 bytes, then chunks that each begin with 4 bytes of length and
    // 4 of type. The JSON therefore starts at 20, and the binary data 8 bytes after its end.
    const char* bytes = file.constData() + 20 + length + 8;
    // The second argument is there for its type alone: it decides how the bytes are split into
    // elements.
    auto data = [&]<class T>(size_t accessor, T) {
        // The accessor's number is used for the buffer view as well, so this reads files in which
        // the two lists run side by side.
        const auto& view = entry("bufferViews", accessor);
        std::vector<T> all(size_t(view["byteLength"].intValue().value()) / sizeof(T));
        std::memcpy(all.data(), bytes + view["byteOffset"].intValue().value_or(0), all.size() * sizeof(T));
        return all;
    };
    auto places = data(0, std::array<float, 3>()), normals = data(1, std::array<float, 3>());
    auto joints = data(3, std::array<quint8, 4>());
    auto weights = data(4, std::array<float, 4>());
    m_triangles = data(5, quint16());
    auto vector = [](const std::array<float, 3>& from) { return QVector3D(from[0], from[1], from[2]); };
    for (size_t i = 0; i < places.size(); ++i)
        m_corners.push_back({vector(places[i]), vector(normals[i]), joints[i], weights[i]});
    // The translations are taken as places in the space of the whole hand, not relative to a
    // parent, and a joint's index here must be the one that the corners use.
    for (size_t joint = 0; joint < 25; ++joint) {
        const auto& at = *entry("nodes", joint)["translation"].array();
        auto number = [&](size_t axis) { return float(at.at(axis).doubleValue().value()); };
        m_joints.emplace_back(number(0), number(1), number(2));
    }
}

// The matrix written last acts first: the pivot moves to the origin, the turn happens there, and
// the pivot moves back, so that it stays where it was.
static QMatrix4x4 turnAround(QVector3D pivot, QVector3D axis, double degrees) {
    QMatrix4x4 turn;
    turn.translate(pivot);
    turn.rotate(float(degrees), axis);
    turn.translate(-pivot);
    return turn;
}

static constexpr int width = 640, height = 480;

DrawnHand::Pose DrawnHand::pose(const HandShape& shape, const Place& place) const {
    // Each joint turns what lies beyond it.
    std::vector<QMatrix4x4> turns(m_joints.size());
    for (size_t finger = 0; finger < 5; ++finger) {
        // The thumb has joints 1 to 4, the index finger 6 to 9, the little finger 21 to 24. The
        // wrist and the joints 5, 10, 15 and 20 keep the identity.
        size_t first = finger == 0 ? 1 : 5 * finger + 1, last = finger == 0 ? 4 : 5 * finger + 4;
        QMatrix4x4 turn;
        for (size_t joint = first; joint < last; ++joint) {
            static constexpr double thumb[] = {30, 35, 60}, others[] = {80, 100, 60};
            auto along = m_joints[joint + 1] - m_joints[joint];
            auto into = finger == 0 ? QVector3D(-0.6f, 0, 0.8f) : QVector3D(-1, 0, 0);
            // A positive turn about this axis takes the finger's direction towards the second
            // vector, which for the four fingers is where the palm looks.
            auto axis = QVector3D::crossProduct(along, into).normalized();
            double degrees = shape.bends[finger] * (finger == 0 ? thumb : others)[joint - first];
            // The new turn goes on the right, so it acts first, while its pivot is still at the
            // place from the file; the earlier joints then carry the result along. A bend of 0.5
            // turns the index finger by 40, 50 and 30 degrees in succession.
            turn = turn * turnAround(m_joints[joint], axis, degrees);
            turns[joint] = turn;
        }
        // The tip bends nothing itself and just follows the joint before it.
        turns[last] = turn;
    }

    // Into the picture: x to the right, y down, z away from the camera.
    auto middle = (m_joints[0] + m_joints[11]) / 2;
    // These steps act on a point from the last to the first: centre, swap axes, scale, yaw, pitch,
    // turn, then move to its place. Another order would turn the hand about some other point.
    QMatrix4x4 view;
    // The centre is given in the mirrored picture and from below, so both axes flip: 0.25 from the
    // left becomes pixel 480.
    view.translate(float((1 - place.center.x()) * width), float((1 - place.center.y()) * height));
    // With y pointing down, a positive angle looks clockwise in the unmirrored picture; the minus
    // makes it clockwise in the mirrored one.
    view.rotate(float(-shape.turn), 0, 0, 1);
    view.rotate(float(shape.pitch), 1, 0, 0);
    view.rotate(float(shape.yaw), 0, 1, 0);
    float scale = float(place.palm) / m_joints[0].distanceToPoint(m_joints[11]);
    view.scale(scale);
    // Takes (x, y, z) to (-z, y, x): the palm faces the camera, the fingers point up, and the
    // thumb lies on the right before mirroring.
    view = view * QMatrix4x4(0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1);
    view.translate(-middle);
    return {std::move(turns), view};
}

HandJoints DrawnHand::joints(const Pose& pose) const {
    // The file has a joint in each palm bone that nobody looks for, but in that of the thumb.
    static constexpr std::array<size_t, 21> wanted{0,  1,  2,  3,  4,  6,  7,  8,  9,  11, 12,
                                                   13, 14, 16, 17, 18, 19, 21, 22, 23, 24};
    HandJoints joints;
    for (size_t i = 0; i < wanted.size(); ++i) {
        // A joint's own turn leaves its place alone, so what shows here is the work of the joints
        // before it. The next line undoes the flip of the view: pixel 480 becomes 0.25 again.
        auto at = pose.view.map(pose.turns[wanted[i]].map(m_joints[wanted[i]]));
        joints[i] = {.position = {1 - double(at.x()) / width, 1 - double(at.y()) / height}, .confidence = 1};
    }
    return joints;
}

HandJoints DrawnHand::joints(const HandShape& shape, const Place& place) const {
    return joints(pose(shape, place));
}

DrawnHand::Drawing DrawnHand::draw(const HandShape& shape, const Place& place) const {
    // The new variable already hides the method of the same name, hence the explicit this.
    auto pose = this->pose(shape, place);
    const auto& [turns, view] = pose;
    Drawing drawing{.picture = QImage(width, height, QImage::Format_RGB32)};
    for (int y = 0; y < height; ++y) {
        auto* row = reinterpret_cast<QRgb*>(drawing.picture.scanLine(y));
        for (int x = 0; x < width; ++x) row[x] = qRgb(92 + y / 12, 104 + x / 20, 118 + y / 10);
    }

    std::vector<QVector3D> places, normals;
    for (const auto& corner : m_corners) {
        QVector3D at, normal;
        // Each corner is carried by up to four joints and lands at the weighted mean of where they
        // would take it, which keeps the skin closed at a bend. Normals take the rotation without
        // the shift.
        for (size_t i = 0; i < 4; ++i) {
            const auto& turn = turns[corner.joints[i]];
            at += corner.weights[i] * turn.map(corner.place);
            normal += corner.weights[i] * turn.mapVector(corner.normal);
        }
        places.push_back(view.map(at));
        normals.push_back(view.mapVector(normal).normalized());
    }
    std::vector<float> depths(size_t(width * height), 1e9f);
    const auto light = QVector3D(-0.4f, -0.6f, -0.7f).normalized();
    for (size_t i = 0; i + 2 < m_triangles.size(); i += 3) {
        auto a = places[m_triangles[i]], b = places[m_triangles[i + 1]], c = places[m_triangles[i + 2]];
        // Twice the signed area. Its sign cancels out in the divisions below, so triangles of
        // either winding are drawn; one seen edge-on is skipped, since it would divide by nearly
        // zero.
        float area = (b.x() - a.x()) * (c.y() - a.y()) - (c.x() - a.x()) * (b.y() - a.y());
        if (std::abs(area) < 1e-6f) continue;
        // The box is cut to the picture. For a triangle wholly outside, it ends before it begins
        // and the loops do nothing.
        int left = std::max(int(std::min({a.x(), b.x(), c.x()})), 0);
        int right = std::min(int(std::max({a.x(), b.x(), c.x()})) + 1, width - 1);
        int top = std::max(int(std::min({a.y(), b.y(), c.y()})), 0);
        int bottom = std::min(int(std::max({a.y(), b.y(), c.y()})) + 1, height - 1);
        for (int y = top; y <= bottom; ++y) {
            auto* row = reinterpret_cast<QRgb*>(drawing.picture.scanLine(y));
            for (int x = left; x <= right; ++x) {
                // The shares of corners b and c at this pixel: 1 at the corner itself, 0 on the
                // opposite edge. Outside the triangle one of the three shares is negative.
                float toB =
                    ((float(x) - a.x()) * (c.y() - a.y()) - (c.x() - a.x()) * (float(y) - a.y())) / area;
                float toC =
                    ((b.x() - a.x()) * (float(y) - a.y()) - (float(x) - a.x()) * (b.y() - a.y())) / area;
                if (toB < 0 || toC < 0 || toB + toC > 1) continue;
                float toA = 1 - toB - toC, depth = toA * a.z() + toB * b.z() + toC * c.z();
                auto& nearest = depths[size_t(y * width + x)];
                // Smaller z is nearer to the camera. At equal depth the triangle that was drawn
                // first stays.
                if (depth >= nearest) continue;
                nearest = depth;
                auto normal = (toA * normals[m_triangles[i]] + toB * normals[m_triangles[i + 1]]
                               + toC * normals[m_triangles[i + 2]])
                                  .normalized();
                // The light comes from the upper left, on the camera's side. What is turned away
                // from it keeps half of its colour, so that red runs from 113 to 226.
                float shade = 0.5f + 0.5f * std::max(QVector3D::dotProduct(normal, light), 0.f);
                row[x] = qRgb(int(226 * shade), int(172 * shade), int(146 * shade));
            }
        }
    }

    drawing.joints = joints(pose);
    return drawing;
}

} // namespace orvane
