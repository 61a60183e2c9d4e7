// Buttons that attach a file to a message: a paperclip, "Add files", "Send photo"; and whether one is attached.
//
//     const auto* button = AttachControl::find(*look, scope->part<ScreenTask>(), AttachControl::Wanted::file);
#pragma once

#include "screen/ComposeReader.h"

namespace orvane::AttachControl {

bool is(const ScreenSnapshot::Element& element);
bool isForPhotos(const ScreenSnapshot::Element& element);

// The message that is being written, if that is clear.
std::optional<ComposeReader::ComposeArea> currentCompose(const ScreenSnapshot& look, const ScreenTask& task);
// The attach button of that message. Some apps have another one for pictures.
enum class Wanted { file, picture };
const ScreenSnapshot::Element* find(const ScreenSnapshot& look, const ScreenTask& task, Wanted wanted);

bool isPicture(const QString& fileName);
// Compares two looks, because apps show a picture without its name.
bool showsNewPicture(const ScreenSnapshot& look, const ScreenSnapshot& before);

} // namespace orvane::AttachControl
