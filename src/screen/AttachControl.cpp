#include "screen/AttachControl.h"

#include "base/Text.h"
#include "safety/SendGuard.h"

namespace orvane {

bool AttachControl::isForPhotos(const ScreenSnapshot::Element& element) {
    static const Phrases phrases{"gửi hình ảnh", "chọn hình ảnh",  "chọn ảnh",   "thêm ảnh",
                                 "ảnh / video",  "photo or video", "send photo", "attach photo",
                                 "choose photo", "add photo",      "send image", "attach image"};
    return phrases.isIn(element.label());
}

bool AttachControl::is(const ScreenSnapshot::Element& element) {
    static const Phrases phrases{"attach",         "attach files", "attach a file", "attachment",
                                 "add attachment", "add files",    "upload",        "choose file",
                                 "choose files",   "đính kèm",     "đính kèm tệp",  "tệp đính kèm",
                                 "thêm tệp",       "chọn tệp",     "tải lên"};
    static const std::set<QString> buttons{"AXButton", "AXLink", "AXMenuButton", "AXPopUpButton"};
    const auto& frame = element.frame;
    bool isSmallBox = element.role == "AXGroup" && frame && frame->width() > 0 && frame->width() <= 80
                      && frame->height() <= 80;
    auto label = element.label();
    if ((!buttons.contains(element.role) && !isSmallBox) || Text::isLongerThan(label, 40)) return false;
    bool takesPhotos = isForPhotos(element);
    return (phrases.isIn(label) || takesPhotos)
           && (takesPhotos || !SendGuard::click(label, element.role).isBlocked())
           && !SendGuard::deletes(label, element.role);
}

} // namespace orvane
