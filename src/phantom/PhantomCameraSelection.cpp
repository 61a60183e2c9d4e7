/*
 * Ranks cameras by kind and uses this rank twice: to sort the menu, and to find a substitute when
 * the preferred id is not among the available ones.
 */
#include "phantom/PhantomCameraSelection.h"

#include <algorithm>

namespace orvane {

static int rank(const PhantomCameraDevice& device) {
    // Tested first, so a Continuity camera ranks last even if it is also marked as built-in.
    if (device.isContinuity) return 2;
    return device.isBuiltIn ? 0 : 1;
}

QString PhantomCameraSelection::preferredID(const Settings& settings) {
    return settings.text(setting).value_or(QString());
}

std::vector<PhantomCameraDevice> PhantomCameraSelection::availableDevices(const Cameras& cameras) {
    auto devices = cameras.all();
    std::stable_sort(devices.begin(), devices.end(), [](const auto& one, const auto& other) {
        if (rank(one) != rank(other)) return rank(one) < rank(other);
        return QString::localeAwareCompare(one.name.toCaseFolded(), other.name.toCaseFolded()) < 0;
    });
    return devices;
}

std::optional<PhantomCameraDevice>
PhantomCameraSelection::resolve(const QString& preferredID,
                                const std::vector<PhantomCameraDevice>& available) {
    auto preferred = std::find_if(available.begin(), available.end(),
                                  [&](auto& device) { return device.id == preferredID; });
    if (preferred != available.end()) return *preferred;
    // The first of equal rank wins, so a list from availableDevices() gives the first by name. An
    // empty list gives nothing.
    auto best = std::min_element(available.begin(), available.end(),
                                 [](const auto& one, const auto& other) { return rank(one) < rank(other); });
    return best == available.end() ? std::nullopt : std::optional(*best);
}

} // namespace orvane
