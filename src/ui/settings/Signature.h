// What emails are signed with, in a few rows: here and in the setup.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/settings/Form.h"

namespace orvane {

struct Signature {
    QString name, phone;

    static Signature stored(const Settings& settings);

    Form::Section draw(const Words& words) const;
    // Carries out what was done in it; false when that was something else.
    static bool act(const Act& act, OrvaneCore& core);
};

} // namespace orvane
