// Finds a hand with two small networks: one seeks palms in the whole picture, the other finds the joints where the hand was
// a moment ago.
#pragma once

#include "platform/HandPose.h"
#include "platform/linux/HandRegion.h"
#include "platform/linux/NeuralNetwork.h"

namespace orvane {

class LinuxHandPose : public HandPose {
public:
    // The folder with both models, which are read with the first picture.
    explicit LinuxHandPose(const QString& models) : m_folder(models) {}

    std::optional<HandJoints> detect(const CameraPicture& picture) override;
    void forget() override;

private:
    struct Models {
        explicit Models(const QString& folder);
        NeuralNetwork palms, joints;
    };

    std::optional<HandRegion> findPalm(const CameraPicture& picture);
    std::optional<HandJoints> findJoints(const CameraPicture& picture, const HandRegion& region);

    const QString m_folder;
    std::unique_ptr<Models> m_models;
    // Where the hand is in the next picture, if it was in the last.
    std::optional<HandRegion> m_region;
    // Pictures to let pass before a palm is sought again.
    int m_rest = 0;
};

} // namespace orvane
