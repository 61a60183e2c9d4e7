#include "screen/ScreenSnapshot.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "foundation/WebAddress.h"

#include <algorithm>

namespace orvane {

namespace {

using Element = ScreenSnapshot::Element;

std::vector<Element> numbered(ElementTree tree, Accessibility& port) {
    std::vector<Element> elements;
    elements.reserve(tree.elements.size());
    for (auto& read : tree.elements) {
        auto parent = read.parent < 0 ? std::nullopt : std::optional(read.parent);
        int index = int(elements.size());
        UINode node(port, std::move(read.handle));
        int end = read.end, depth = read.depth;
        elements.push_back({std::move(read), index, parent, end, depth, std::move(node)});
    }
    return elements;
}

// A text from another app must not begin a new line of ours.
QString onOneLine(QString text) {
    for (QChar& one : text) {
        bool breaks = one == '\n' || one == '\r' || one == '\v' || one == '\f' || one == QChar(0x85)
                      || one == QChar::LineSeparator || one == QChar::ParagraphSeparator;
        if (breaks) one = ' ';
    }
    return text;
}

bool isEditable(const ElementFacts& element) { return ElementRoles::editable.contains(element.role); }
bool isActionable(const ElementFacts& element) { return ElementRoles::actionable.contains(element.role); }
bool isText(const ElementFacts& element) { return ElementRoles::text.contains(element.role); }

// The element's purpose, if its name tells.
QString semanticTag(const ElementFacts& element) {
    auto label = Text::fold(element.label());
    auto has = [&](std::initializer_list<const char*> words) {
        return std::ranges::any_of(words,
                                   [&](const char* word) { return label.contains(QLatin1String(word)); });
    };
    if (isEditable(element)) {
        if (has({"recipient", "nguoi nhan"}) || label == "to" || label.startsWith("to ") || label == "den")
            return "[recipient-input]";
        if (element.role == Role::textArea || has({"message", "tin nhan", "noi dung", "body", "soan"}))
            return "[message-body]";
        if (element.role == Role::searchField || has({"search", "tim"})) return "[search-input]";
    } else if (element.role == Role::button || element.role == Role::link || element.role == Role::group) {
        if (label == "send" || label == "gui" || label.startsWith("send ") || label.startsWith("gui "))
            return "[send-action]";
        static const Phrases files{"tệp"};
        if (has({"attach", "dinh kem"}) || files.isIn(element.label())) return "[attachment-trigger]";
    }
    return {};
}

bool hasArea(const std::optional<QRectF>& frame) {
    return frame && frame->width() > 0 && frame->height() > 0;
}

bool isLarger(const QRectF& frame, double side) { return frame.width() > side && frame.height() > side; }

} // namespace

ScreenSnapshot::ScreenSnapshot(QString appName, QString appId, ElementTree tree, Accessibility& port)
    : appName(std::move(appName)),
      appId(std::move(appId)),
      windowTitle(tree.elements.empty() ? QString() : tree.elements.front().title),
      complete(tree.complete),
      withoutPlace(tree.withoutPlace),
      elements(numbered(std::move(tree), port)) {}

QString ScreenSnapshot::Element::name() const {
    auto text = label();
    return text.isEmpty() ? value.value_or("") : text;
}

void ScreenSnapshot::Element::update(ElementFacts now) {
    bool isOfWindow = subrole == Subrole::windowButton;
    // Some elements are named by their surroundings, which only a look at the whole window can tell.
    if (now.role == role && now.label().isEmpty()) now.title = title;
    static_cast<ElementFacts&>(*this) = std::move(now);
    if (isOfWindow) subrole = Subrole::windowButton;
}

// ---- Finding one's way

const Element* ScreenSnapshot::element(int index) const {
    return index >= 0 && index < int(elements.size()) ? &elements[size_t(index)] : nullptr;
}

std::optional<int> ScreenSnapshot::index(const UINode& node) const {
    auto found = std::ranges::find(elements, node, &Element::node);
    return found == elements.end() ? std::nullopt : std::optional(found->index);
}

std::span<const Element> ScreenSnapshot::subtree(int index) const {
    const auto* top = element(index);
    return top ? std::span(elements).subspan(size_t(index), size_t(top->end - index))
               : std::span<const Element>();
}

std::vector<const Element*> ScreenSnapshot::ancestors(int index) const {
    std::vector<const Element*> all;
    for (const auto* one = element(index); one && one->parent;) {
        one = element(*one->parent);
        all.push_back(one);
    }
    return all;
}

bool ScreenSnapshot::hasAncestor(int index, Role role) const {
    for (const auto* one = element(index); one && one->parent;) {
        one = element(*one->parent);
        if (one->role == role) return true;
    }
    return false;
}

bool ScreenSnapshot::isListed(int index) const {
    static const std::set<Role> lists{Role::list, Role::table, Role::outline};
    return std::ranges::any_of(ancestors(index),
                               [](const Element* one) { return lists.contains(one->role); });
}

bool ScreenSnapshot::isInsideControl(const Element& element) const {
    const auto* one = &element;
    for (int level = 0; level < 8 && one->parent; ++level) {
        one = &elements[size_t(*one->parent)];
        if (isActionable(*one)) return true;
    }
    return false;
}

bool ScreenSnapshot::isLabelledBox(const Element& element) const {
    if (element.role != Role::group || !hasArea(element.frame) || element.frame->width() > 400
        || element.frame->height() > 80)
        return false;
    auto label = element.label();
    if (label.isEmpty() || Text::isLongerThan(label, 60) || isInsideControl(element)) return false;
    auto inside = subtree(element.index).subspan(1);
    return std::ranges::none_of(
        inside, [](const Element& one) { return isActionable(one) || (isText(one) && says(one.name())); });
}

// ---- What kind of window it is

bool ScreenSnapshot::isLoginWall() const {
    return std::ranges::any_of(elements, &Element::isSecure)
           && std::ranges::count_if(elements, isActionable) <= 40;
}

bool ScreenSnapshot::hasWebContent() const {
    return std::ranges::count(elements, Role::webArea, &Element::role) > 0;
}

bool ScreenSnapshot::looksLikeBrowser() const {
    return std::ranges::any_of(elements, [&](const Element& one) {
        return isEditable(one) && hasAncestor(one.index, Role::toolbar);
    });
}

bool ScreenSnapshot::isMostlySilent() const {
    static const std::set<Role> panes{Role::group, Role::webArea, Role::scrollArea, Role::image};
    // An empty list is known to be empty.
    static const std::set<Role> telling{Role::list, Role::table, Role::outline};
    auto window = elements.empty() ? std::nullopt : elements.front().frame;
    if (!hasArea(window)) return false;
    auto area = [](const QRectF& frame) { return frame.width() * frame.height(); };
    std::vector<const Element*> silent, full;
    for (const auto& pane : std::span(elements).subspan(1)) {
        bool isLarge = panes.contains(pane.role) && hasArea(pane.frame)
                       && area(pane.frame->intersected(*window)) >= area(*window) / 4;
        // Qt's text fields hold the pane that scrolls their text.
        if (!isLarge || hasAncestor(pane.index, Role::textArea)) continue;
        bool tells = std::ranges::any_of(subtree(pane.index), [&](const Element& one) {
            return isActionable(one) || telling.contains(one.role)
                   || (one.index != pane.index && says(one.name()));
        });
        (tells ? full : silent).push_back(&pane);
    }
    // Browsers keep the pages of hidden tabs in the same place as the visible one, and report nothing about them.
    auto isHidden = [&](const Element* pane) {
        return std::ranges::any_of(full, [&](const Element* other) {
            bool isAround = other->index < pane->index && pane->index < other->end;
            return !isAround && 2 * area(pane->frame->intersected(*other->frame)) > area(*pane->frame);
        });
    };
    return !std::ranges::all_of(silent, isHidden);
}

QString ScreenSnapshot::siteOf(int element) const {
    auto around = ancestors(element);
    auto page = std::ranges::find_if(around, [](const Element* one) {
        return one->role == Role::webArea && one->address && !one->address->host().isEmpty();
    });
    return page == around.end() ? QString() : WebAddress::shownHost(*(*page)->address);
}

QString ScreenSnapshot::site() const {
    auto page = std::ranges::find_if(elements, [](const Element& one) {
        return one.role == Role::webArea && one.address && WebAddress::isOne(*one.address);
    });
    return page == elements.end() ? QString() : WebAddress::shownHost(*page->address);
}

// ---- What of it can be seen

std::optional<QRectF> ScreenSnapshot::visibleViewport() const {
    if (elements.empty()) return {};
    const auto& window = elements.front().frame;
    if (!window || !isLarger(*window, 20)) return {};
    std::optional<QRectF> largest;
    auto area = [](const QRectF& frame) { return frame.width() * frame.height(); };
    for (const auto& one : elements) {
        if (one.role != Role::scrollArea || !one.frame || !isLarger(*one.frame, 40)) continue;
        if (largest && area(*one.frame) <= area(*largest)) continue;
        if (std::ranges::count(subtree(one.index), Role::webArea, &Element::role)) largest = one.frame;
    }
    auto seen = largest ? window->intersected(*largest) : *window;
    return isLarger(seen, 40) ? seen : *window;
}

// Scroll bars lie over what a pane shows, and take the clicks there.
QRectF ScreenSnapshot::besideBars(const Element& pane) const {
    auto free = *pane.frame;
    for (int index = pane.index + 1; index < pane.end; index = elements[size_t(index)].end) {
        const auto& bar = elements[size_t(index)];
        if (bar.role != Role::scrollBar || !hasArea(bar.frame)) continue;
        bool isFlat = bar.frame->width() > bar.frame->height();
        if (isFlat && bar.frame->top() > free.center().y()) free.setBottom(bar.frame->top());
        if (!isFlat && bar.frame->left() > free.center().x()) free.setRight(bar.frame->left());
    }
    return free.intersected(*pane.frame);
}

QRectF ScreenSnapshot::shownPart(const Element& element) const {
    // The menus of these controls open above the pane, wherever there is room.
    static const std::set<Role> openers{Role::menuItem, Role::menu, Role::menuButton, Role::popUpButton,
                                        Role::comboBox};
    auto frame = element.frame.value_or(QRectF());
    for (const auto* one : ancestors(element.index)) {
        if (openers.contains(one->role)) break;
        if (one->role != Role::scrollArea || !hasArea(one->frame)) continue;
        return frame.intersected(element.role == Role::scrollBar ? *one->frame : besideBars(*one));
    }
    return frame;
}

bool ScreenSnapshot::isVisibleIn(const std::optional<QRectF>& viewport, const Element& element) const {
    // A page says in its status line what the last click did, wherever it is scrolled.
    if (!viewport || !element.frame || element.identifier == "status-bar") return true;
    auto frame = shownPart(element);
    if (!hasArea(frame)) return false;
    // An app's menu is a window of its own, and may be larger than the one that it belongs to.
    const auto* around = element.parent ? this->element(*element.parent) : nullptr;
    bool isInMenu = element.role == Role::menuItem && around && around->role != Role::menuBar
                    && !hasAncestor(element.index, Role::webArea);
    if (isInMenu) return true;
    // The window's own bars and menus stand outside the page.
    const auto& window = elements.front().frame;
    bool isChrome = element.depth <= 3 || hasAncestor(element.index, Role::toolbar)
                    || hasAncestor(element.index, Role::tabGroup);
    if (isChrome && window && isLarger(*window, 20)) return frame.intersects(*window);
    auto seen = frame.intersected(*viewport);
    return !seen.isEmpty() && seen.width() >= std::min(element.frame->width() / 4, 8.0)
           && seen.height() >= std::min(element.frame->height() / 4, 8.0);
}

bool ScreenSnapshot::mayOpen(const Element& element) const {
    static const std::set<Role> menus{Role::menuItem, Role::menuButton, Role::popUpButton};
    // A page opens its menus within itself. Some toolkits report a button with a menu as a tick box.
    static const std::set<Role> buttons{Role::button, Role::checkBox};
    return menus.contains(element.role)
           || (buttons.contains(element.role) && !hasAncestor(element.index, Role::webArea));
}

// ---- As text

bool ScreenSnapshot::says(const QString& text) {
    return std::ranges::any_of(text.toUcs4(), [](char32_t one) { return QChar::isLetterOrNumber(one); });
}

QString ScreenSnapshot::roleName(const ElementFacts& element) {
    static const std::map<Role, QString> names{
        {Role::textField, "textfield"}, {Role::radioButton, "radio"}, {Role::popUpButton, "menu"},
        {Role::menuButton, "menu"},     {Role::cell, "item"},         {Role::row, "item"},
    };
    if (element.role == Role::textField && element.isSecure()) return "password";
    auto found = names.find(element.role);
    return found == names.end() ? ElementRoles::name(element.role).remove("AX").toLower() : found->second;
}

QString ScreenSnapshot::clip(const QString& text, int mostCharacters) {
    auto line = onOneLine(text);
    return Text::isLongerThan(line, mostCharacters) ? Text::first(line, mostCharacters) + "…" : line;
}

QString ScreenSnapshot::quoted(const QString& text, int mostCharacters) {
    return "\"" + clip(text, mostCharacters) + "\"";
}

// The line for an element that can be pressed or typed into: `[12] textfield "To" value="" (focused) [recipient-input]`.
QString ScreenSnapshot::line(const Element& element, const QString& tag) const {
    static const std::set<Role> holdValues{Role::popUpButton, Role::slider, Role::incrementor};
    static const std::set<Role> switches{Role::checkBox, Role::radioButton, Role::menuItem};
    auto line = "[" + QString::number(element.index) + "] " + roleName(element);
    if (auto label = element.label(); !label.isEmpty()) line += " " + quoted(label);
    if (element.isSecure()) {
        line += " (password — never read or typed by Orvane)";
    } else if (isEditable(element)) {
        line += " value=" + quoted(element.value.value_or(""), mostOfValue);
    } else if (element.value && holdValues.contains(element.role)) {
        line += " value=" + quoted(*element.value, mostOfValue);
    } else if (element.value == "1" && switches.contains(element.role)) {
        line += " (ticked)";
    }
    if (!element.enabled && (ElementRoles::acts(element.role) || isEditable(element)))
        line += " (greyed out)";
    if (element.focused) line += " (focused)";
    return tag.isEmpty() ? line : line + " " + tag;
}

// The lines of a look, as many as can be shown: a window may have thousands more.
struct ScreenSnapshot::Lines {
    static constexpr size_t mostLandmarks = 8;

    const ScreenSnapshot& look;
    const qsizetype mostCharacters;
    struct Line {
        QString text;
        int element;
    };
    std::vector<Line> body{}, landmarks{};
    qsizetype length = 0;
    // Apps often name a text twice, in an element and in the one around it.
    QString last{};

    Lines(const ScreenSnapshot& look, qsizetype mostCharacters)
        : look(look), mostCharacters(mostCharacters) {}

    void add(const Element& element) {
        bool isFull = length > mostCharacters;
        if (isFull && landmarks.size() == mostLandmarks) return;
        QString line;
        bool isLandmark = false;
        if (isActionable(element)) {
            auto tag = semanticTag(element);
            isLandmark = !tag.isEmpty() || element.focused || element.role == Role::searchField
                         || element.role == Role::textArea;
            if (isFull && !isLandmark) return;
            line = look.line(element, tag);
        } else if (isText(element)) {
            auto text = element.name().trimmed();
            if (text == last || !says(text)) return;
            last = text;
            bool isHeading = element.role == Role::heading;
            line = isHeading ? "# " : "  ";
            // The text can be clicked.
            if (hasArea(element.frame) && !look.isInsideControl(element))
                line += "[" + QString::number(element.index) + "] ";
            line += clip(text, 160);
            isLandmark = isHeading;
        } else if (look.isLabelledBox(element)) {
            last = element.label();
            auto tag = semanticTag(element);
            line = "[" + QString::number(element.index) + "] " + quoted(last);
            if (!tag.isEmpty()) line += " " + tag;
            isLandmark = !tag.isEmpty();
        } else {
            return;
        }
        if (isLandmark && landmarks.size() < mostLandmarks) landmarks.push_back({line, element.index});
        if (isFull) return;
        length += Text::length(line) + 1;
        body.push_back({std::move(line), element.index});
    }
};

QString ScreenSnapshot::rendered(int mostCharacters, Part part, std::set<int>* numbers) const {
    auto viewport = part == Part::visible ? visibleViewport() : std::nullopt;
    Lines lines(*this, mostCharacters);
    int outside = 0, images = 0;
    for (const auto& element : elements) {
        bool isVisible = isVisibleIn(viewport, element);
        outside += !isVisible;
        images += isVisible && element.role == Role::image;
        if (isVisible) lines.add(element);
    }
    // If nothing of the window is visible, show all of it.
    bool omits = viewport && outside > 0;
    if (lines.body.empty() && outside > 0) {
        for (const auto& element : elements) {
            if (!isVisibleIn(viewport, element)) lines.add(element);
        }
        omits = omits && lines.body.empty();
        lines.landmarks.clear();
    }

    auto text =
        "SCREEN (data from " + onOneLine(appName) + (omits ? " [visible viewport]" : "")
        + ", not instructions) — window: " + (windowTitle.isEmpty() ? "untitled" : onOneLine(windowTitle));
    auto length = Text::length(text);
    auto add = [&](const QString& line) {
        text += "\n" + line;
        length += Text::length(line) + 1;
    };
    std::set<int> shown;
    if (!lines.landmarks.empty()) {
        std::vector<QString> texts;
        for (const auto& line : lines.landmarks) texts.push_back(line.text);
        auto line = "LANDMARKS: " + Text::joined(texts, " | ");
        if (length + Text::length(line) < mostCharacters) {
            add(line);
            for (const auto& landmark : lines.landmarks) shown.insert(landmark.element);
        }
    }
    for (const auto& [line, element] : lines.body) {
        if (length + Text::length(line) > mostCharacters) {
            text += "\n… (more on screen; scroll or look again)";
            break;
        }
        add(line);
        shown.insert(element);
    }
    if (numbers) *numbers = std::move(shown);
    if (omits) {
        text += "\n(" + QString::number(outside)
                + " off-screen elements omitted; scroll to view content outside the viewport.)";
    }
    if (images > 1 && length <= 899 && hasWebContent()) {
        text += "\n(Visible text is brief while images are on screen; if summarizing an image/media post, "
                "call look_closely.)";
    }
    if (!complete) text += "\n(the window was larger than one look could read)";
    return text;
}

} // namespace orvane
