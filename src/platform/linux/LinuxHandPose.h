// Finds a hand with two small networks: one seeks palms in the whole picture, the other finds the joints where the hand was
// a moment ago.
#pragma once

#include "platform/HandPose.h"
#include "platform/linux/HandRegion.h"
#include "platform/linux/NeuralNetwork.h"
#include "platform/linux/StillView.h"

namespace orvane {

class LinuxHandPose : public HandPose {
public:
    std::optional<HandJoints> detect(const CameraPicture& picture) override;
    void forget() override;

private:
    struct Models {
        Models();
        NeuralNetwork palms, joints;
    };

    std::optional<HandRegion> findPalm(const CameraPicture& picture);
    std::optional<HandJoints> findJoints(const CameraPicture& picture, const HandRegion& region);

    // Read with the first picture.
    std::unique_ptr<Models> m_models;
    // Where the hand is in the next picture, if it was in the last.
    std::optional<HandRegion> m_region;
    std::optional<HandRegion> m_lostAt;
    // The result of the last picture that was analysed, and the view for which it still holds.
    std::optional<HandJoints> m_joints;
    StillView m_view;
    // Pictures to skip before the next search for a palm.
    int m_rest = 0;
};

} // namespace orvane
