/*
 * Finds the button that attaches a file to the message being written, and tells from two looks
 * whether a picture has appeared. find() starts at the Send button of the current message and
 * widens the search through its ancestors, then tries the focused writing field, then all writing
 * fields, and last a form's file field. Each search stops where the surroundings hold more than
 * this message, so that a button of another message is not taken. Returned elements belong to the
 * look passed in, which must outlive them.
 */
#include "screen/AttachControl.h"

#include "base/Text.h"
#include "formats/FileKind.h"
#include "screen/Judge.h"

#include <algorithm>
#include <cmath>

namespace orvane {

using Element = ScreenSnapshot::Element;
using ComposeReader::ComposeArea;

bool AttachControl::isForPhotos(const Element& element) {
    static const Phrases phrases{"gửi hình ảnh", "chọn hình ảnh",  "chọn ảnh",   "thêm ảnh",
                                 "ảnh / video",  "photo or video", "send photo", "attach photo",
                                 "choose photo", "add photo",      "send image", "attach image"};
    return phrases.isIn(element.label());
}

// A file field counts whatever its role or label. Otherwise it takes a button-like role, or a
// group of at most 80 by 80, as some apps draw icons, with a label of up to 40 characters.
// Controls judged to remove something are refused. Photo labels skip the sends() test, since "send
// photo" is one of them.
bool AttachControl::is(const Element& element) {
    static const Phrases phrases{"attach",         "attach files", "attach a file", "attachment",
                                 "add attachment", "add files",    "upload",        "choose file",
                                 "choose files",   "đính kèm",     "đính kèm tệp",  "tệp đính kèm",
                                 "thêm tệp",       "chọn tệp",     "tải lên"};
    static const std::set<Role> buttons{Role::button, Role::link, Role::menuButton, Role::popUpButton};
    if (element.identifier == "file-field") return true;
    const auto& frame = element.frame;
    bool isSmallBox = element.role == Role::group && frame && frame->width() > 0 && frame->width() <= 80
                      && frame->height() <= 80;
    auto label = element.label();
    if ((!buttons.contains(element.role) && !isSmallBox) || Text::isLongerThan(label, 40)) return false;
    auto verdict = judge(label, element.role);
    return verdict.effect != Effect::remove
           && (isForPhotos(element) || (phrases.isIn(label) && !verdict.sends()));
}

// ---- The one that is meant

std::optional<ComposeArea> AttachControl::currentCompose(const ScreenSnapshot& look, const ScreenTask& task) {
    // An email comes first, then the area that has the keyboard, then a sole area. With several
    // areas and no keyboard in one, the answer is nothing rather than a guess.
    if (auto email = ComposeReader::currentEmail(look, task)) return email;
    auto areas = ComposeReader::areas(look);
    // Without a Send button there is no point from which find() could search outwards.
    std::erase_if(areas, [](const ComposeArea& area) { return !area.send; });
    auto hasKeyboard = [&](const ComposeArea& area) { return ComposeReader::hasKeyboard(area, look); };
    auto focused = std::ranges::find_if(areas, hasKeyboard);
    if (focused != areas.end()) return *focused;
    return areas.size() == 1 ? std::optional(areas.front()) : std::nullopt;
}

namespace {

// Keeps a reference to the look, so it must not outlive it.
class Search {
public:
    Search(const ScreenSnapshot& look, AttachControl::Wanted wanted)
        : m_look(look), m_wantsPhotos(wanted == AttachControl::Wanted::picture) {}

    const Element* besideSend(int send) const;
    const Element* nearField(const Element& field) const;

private:
    const Element* pick(const std::vector<const Element*>& candidates) const;
    bool isOtherSend(const Element& one, const Element& send) const;

    const ScreenSnapshot& m_look;
    bool m_wantsPhotos;
};

// The wanted kind is a preference: if no candidate fits, the first one is taken. Null means there
// were no candidates.
const Element* Search::pick(const std::vector<const Element*>& candidates) const {
    if (candidates.empty()) return nullptr;
    auto fits = [&](const Element* one) { return AttachControl::isForPhotos(*one) == m_wantsPhotos; };
    auto best = std::ranges::find_if(candidates, fits);
    return best == candidates.end() ? candidates.front() : *best;
}

// Tells that an area has grown into another message. Siblings of the Send button, such as a menu
// beside it, do not count, nor do photo buttons and calls.
bool Search::isOtherSend(const Element& one, const Element& send) const {
    if (one.index == send.index || one.parent == send.parent || !ElementRoles::actionable.contains(one.role)
        || ElementRoles::editable.contains(one.role) || AttachControl::isForPhotos(one))
        return false;
    auto verdict = judge(one.label(), one.role);
    return verdict.sends() && verdict.effect != Effect::call;
}

// Searches outwards from the Send button, as long as everything there belongs to this message.
const Element* Search::besideSend(int send) const {
    const auto& control = *m_look.element(send);
    // From the innermost ancestor outwards, so the nearest button wins. Another Send button or a
    // table ends the whole search, even if this level already had candidates, because each wider
    // level would contain it as well.
    for (const auto* around : m_look.ancestors(send)) {
        std::vector<const Element*> candidates;
        for (const auto& one : m_look.subtree(around->index)) {
            if (one.role == Role::table || one.role == Role::outline || isOtherSend(one, control))
                return nullptr;
            // A button inside a row belongs to that entry of a list.
            if (AttachControl::is(one) && !m_look.hasAncestor(one.index, Role::row))
                candidates.push_back(&one);
        }
        if (const auto* found = pick(candidates)) return found;
        // The page itself has been searched by now; what surrounds it belongs to the browser.
        if (around->role == Role::webArea) return nullptr;
    }
    return nullptr;
}

const Element* Search::nearField(const Element& field) const {
    static const std::set<Role> lists{Role::table, Role::outline, Role::list};
    auto around = m_look.ancestors(field.index);
    // Six levels at most, since wider ones have little to do with the field.
    for (size_t i = 0; i < around.size() && i < 6; ++i) {
        std::vector<const Element*> candidates;
        int endOfRow = 0;
        for (const auto& one : m_look.subtree(around[i]->index)) {
            // The list holds earlier messages.
            if (lists.contains(one.role) && one.frame && one.frame->height() > 80) return nullptr;
            // Passes over what lies in nested rows: after a row that ends at 14, a button at 12 is
            // skipped and one at 14 counts. The ancestor itself is exempt, or a field inside a row
            // would lose the buttons beside it.
            if (one.role == Role::row && one.index != around[i]->index)
                endOfRow = std::max(endOfRow, one.end);
            if (AttachControl::is(one) && one.index >= endOfRow) candidates.push_back(&one);
        }
        if (const auto* found = pick(candidates)) return found;
    }
    return nullptr;
}

} // namespace

const Element* AttachControl::find(const ScreenSnapshot& look, const ScreenTask& task, Wanted wanted) {
    Search search(look, wanted);
    auto compose = currentCompose(look, task);
    if (compose && compose->send) {
        if (const auto* found = search.besideSend(*compose->send)) return found;
    }
    std::vector<const Element*> fields;
    for (const auto& one : look.elements) {
        if (ComposeReader::isWritingField(one, look)) fields.push_back(&one);
    }
    auto focused = std::ranges::find_if(fields, [](const Element* field) { return field->focused; });
    if (focused != fields.end()) {
        if (const auto* found = search.nearField(**focused)) return found;
    }
    std::vector<const Element*> found;
    // Without focus to decide, each field is tried, and the result must be unambiguous.
    for (const auto* field : fields) found.push_back(search.nearField(*field));
    std::erase(found, nullptr);
    // A form may have its file field anywhere.
    bool isForm = found.empty();
    for (const auto& one : look.elements) {
        if (isForm && one.identifier == "file-field") found.push_back(&one);
    }
    return found.size() == 1 ? found.front() : nullptr;
}

// ---- What became of it

bool AttachControl::isPicture(const QString& fileName) {
    const auto& kind = FileKind::of(fileName);
    return kind.reader == FileKind::Reader::picture && kind.endings.contains(FileKind::ending(fileName));
}

static bool isPreview(const Element& one) {
    static const Phrases names{"anh", "image", "photo", "tep", "file"};
    // Smaller images are taken for icons.
    if (one.role == Role::image) return one.frame && one.frame->width() >= 24 && one.frame->height() >= 24;
    // The button that removes the attachment.
    auto label = one.label();
    return one.role == Role::button && judge(label, one.role).effect == Effect::remove && names.isIn(label);
}

// After a redraw, the same pictures are new elements.
static bool looksAlike(const Element& one, const Element& other) {
    // Position is ignored, because a redraw may move things. Sizes may differ by 2: 80 by 80 and
    // 81 by 78 are alike, 80 by 80 and 83 by 80 are not.
    if (one.role != other.role || one.label() != other.label()) return false;
    if (!one.frame || !other.frame) return one.frame == other.frame;
    auto difference = one.frame->size() - other.frame->size();
    return std::abs(difference.width()) <= 2 && std::abs(difference.height()) <= 2;
}

bool AttachControl::showsNewPicture(const ScreenSnapshot& look, const ScreenSnapshot& before) {
    std::optional<double> top;
    for (const auto& area : ComposeReader::areas(look)) {
        // Relies on each area having at least one field.
        const auto& frame = look.element(area.fields.front())->frame;
        if (frame) top = std::min(top.value_or(frame->top()), frame->top());
    }
    std::vector<const Element*> gone;
    for (const auto& one : before.elements) {
        if (isPreview(one) && !look.index(one.node)) gone.push_back(&one);
    }
    for (const auto& one : look.elements) {
        // Pictures well above the topmost field are part of earlier messages. With that field at
        // 700, a picture whose top is at 530 is ignored and one at 560 counts.
        bool isFarAbove = top && one.frame && one.frame->top() < *top - 160;
        if (!isPreview(one) || isFarAbove || before.index(one.node)) continue;
        auto same = std::ranges::find_if(gone, [&](const Element* other) { return looksAlike(one, *other); });
        if (same == gone.end()) return true;
        // Each vanished preview accounts for one new element only. If one was redrawn and a second
        // just like it was added, the second finds no partner and counts as new.
        gone.erase(same);
    }
    return false;
}

} // namespace orvane
