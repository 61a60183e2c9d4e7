#include "platform/linux/ElementReader.h"

#include <QDBusArgument>
#include <QRegularExpression>

namespace orvane {

using AtSpi::State;
using AtSpi::States;

static constexpr int mostText = ElementFacts::mostText;
// Stands in a text where another element stands.
static constexpr QChar elementInText(0xFFFC);

// A text with the elements in it: paragraphs, quotations, links.
struct ElementReader::TextPiece {
    QString text;
    bool isInline = false;
    // One for each place that an element takes in the text.
    std::vector<TextPiece> inside;

    QString whole() const {
        QString whole;
        auto next = inside.begin();
        for (auto character : text) {
            if (character != elementInText) {
                whole += character;
            } else if (next != inside.end()) {
                bool beginsLine = next->isInline || whole.isEmpty() || whole.endsWith('\n');
                whole += (beginsLine ? "" : "\n") + next->whole() + (next->isInline ? "" : "\n");
                ++next;
            }
        }
        while (whole.endsWith('\n')) whole.chop(1);
        return whole;
    }
};

struct ElementReader::Reading {
    ElementHandle element;
    Place place;
    Then then;

    AtSpi::Role role = AtSpi::Role(0);
    States states;
    QStringList interfaces;
    std::map<QString, QString> attributes;
    std::optional<ElementHandle> parent, namedBy;
    ElementFacts facts;
    std::vector<ElementHandle> children;
    bool hasFewChildren = false;
    // Only what stands in it may be shown.
    bool isHiddenBox = false;
    // Of a list that only says something, as pages and documents have them.
    bool isItemOfText = false;
    // In a closed list.
    QString choice;
    // The cells in two corners of what can be seen of a sheet, and their places in it.
    std::optional<ElementHandle> corners[2];
    int rows[2] = {}, columns[2] = {};
    int length = 0;
    TextPiece written;
    int mostPieces = 500;

    // What comes after the answers that are still waited for.
    int waiting = 0;
    void (ElementReader::*next)(const std::shared_ptr<Reading>&) = nullptr;
};

// ---- What an element is

static bool isField(AtSpi::Role role) {
    return role == AtSpi::Role::text || role == AtSpi::Role::entry || role == AtSpi::Role::passwordText
           || role == AtSpi::Role::spinButton || role == AtSpi::Role::terminal;
}

static bool canBeTicked(AtSpi::Role role) {
    return role == AtSpi::Role::checkBox || role == AtSpi::Role::radioButton
           || role == AtSpi::Role::toggleButton || role == AtSpi::Role::checkMenuItem
           || role == AtSpi::Role::radioMenuItem;
}

static bool isMenuEntry(AtSpi::Role role) {
    return role == AtSpi::Role::menu || role == AtSpi::Role::menuItem || role == AtSpi::Role::checkMenuItem
           || role == AtSpi::Role::radioMenuItem;
}

static bool isDialog(AtSpi::Role role) {
    return role == AtSpi::Role::dialog || role == AtSpi::Role::alert || role == AtSpi::Role::fileChooser;
}

// Whatever can be written into, also a part of a web page.
static bool isWritable(AtSpi::Role role, const States& states) {
    static const std::set<AtSpi::Role> holdFields{
        AtSpi::Role::tableCell, AtSpi::Role::pageTab, AtSpi::Role::frame, AtSpi::Role::table,
        AtSpi::Role::treeTable, AtSpi::Role::tree,    AtSpi::Role::list,  AtSpi::Role::listBox};
    return role == AtSpi::Role::passwordText || role == AtSpi::Role::terminal
           || (states.has(State::editable) && states.has(State::focusable) && !holdFields.contains(role));
}

static Role roleOf(AtSpi::Role role) {
    static const std::map<AtSpi::Role, Role> roles{
        {AtSpi::Role::comboBox, Role::popUpButton},
        {AtSpi::Role::pushButton, Role::button},
        {AtSpi::Role::pushButtonMenu, Role::menuButton},
        {AtSpi::Role::checkBox, Role::checkBox},
        {AtSpi::Role::toggleButton, Role::checkBox},
        {AtSpi::Role::radioButton, Role::radioButton},
        {AtSpi::Role::menu, Role::menuItem},
        {AtSpi::Role::menuItem, Role::menuItem},
        {AtSpi::Role::checkMenuItem, Role::menuItem},
        {AtSpi::Role::radioMenuItem, Role::menuItem},
        {AtSpi::Role::link, Role::link},
        {AtSpi::Role::heading, Role::heading},
        {AtSpi::Role::label, Role::staticText},
        {AtSpi::Role::staticText, Role::staticText},
        {AtSpi::Role::paragraph, Role::staticText},
        {AtSpi::Role::text, Role::staticText},
        {AtSpi::Role::pageTab, Role::tab},
        {AtSpi::Role::tableCell, Role::cell},
        {AtSpi::Role::columnHeader, Role::cell},
        {AtSpi::Role::rowHeader, Role::cell},
        {AtSpi::Role::tableColumnHeader, Role::cell},
        {AtSpi::Role::tableRowHeader, Role::cell},
        {AtSpi::Role::tableRow, Role::row},
        {AtSpi::Role::treeItem, Role::row},
        {AtSpi::Role::slider, Role::slider},
        {AtSpi::Role::spinButton, Role::incrementor},
        {AtSpi::Role::frame, Role::window},
        {AtSpi::Role::window, Role::window},
        {AtSpi::Role::documentWeb, Role::webArea},
        {AtSpi::Role::image, Role::image},
        {AtSpi::Role::icon, Role::image},
        {AtSpi::Role::scrollPane, Role::scrollArea},
        {AtSpi::Role::viewport, Role::scrollArea},
        {AtSpi::Role::scrollBar, Role::scrollBar},
        {AtSpi::Role::toolBar, Role::toolbar},
        {AtSpi::Role::menuBar, Role::menuBar},
        {AtSpi::Role::popupMenu, Role::menu},
        {AtSpi::Role::pageTabList, Role::tabGroup},
        {AtSpi::Role::list, Role::list},
        {AtSpi::Role::listBox, Role::list},
        {AtSpi::Role::table, Role::table},
        {AtSpi::Role::tree, Role::outline},
        {AtSpi::Role::treeTable, Role::outline},
        {AtSpi::Role::splitPane, Role::splitGroup},
        {AtSpi::Role::progressBar, Role::progressIndicator},
    };
    auto found = roles.find(role);
    return found == roles.end() ? Role::group : found->second;
}

// ---- Reading: what it is, then what it says of itself, then what stands in it

void ElementReader::read(const ElementHandle& element, Place place, Then then) {
    auto reading = std::make_shared<Reading>(
        Reading{.element = element, .place = std::move(place), .then = std::move(then)});
    reading->next = &ElementReader::readFacts;
    ask(reading, AtSpi::accessible, "GetRole", {},
        [](Reading& reading, const QVariant& answer) { reading.role = AtSpi::Role(answer.toUInt()); });
    ask(reading, AtSpi::accessible, "GetState", {},
        [](Reading& reading, const QVariant& answer) { reading.states = States(answer); });
}

void ElementReader::ask(const std::shared_ptr<Reading>& reading, const QString& interface,
                        const QString& method, QVariantList arguments, Store store) {
    ++reading->waiting;
    m_questions.ask(reading->element, interface, method, std::move(arguments), stored(reading, store));
}

void ElementReader::property(const std::shared_ptr<Reading>& reading, const QString& interface,
                             const QString& name, Store store) {
    ++reading->waiting;
    m_questions.property(reading->element, interface, name, stored(reading, store));
}

AtSpi::Questions::Then ElementReader::stored(std::shared_ptr<Reading> reading, Store store) {
    return [this, reading = std::move(reading), store](const QVariant& answer) {
        store(*reading, answer);
        goOn(reading);
    };
}

void ElementReader::goOn(const std::shared_ptr<Reading>& reading) {
    if (--reading->waiting == 0) (this->*reading->next)(reading);
}

void ElementReader::readFacts(const std::shared_ptr<Reading>& reading) {
    const auto& states = reading->states;
    bool inWindow = bool(reading->place.mayScroll);
    // The page in which Evolution writes is a program of its own, and tells nothing of the boxes around it.
    bool isPlainBox = inWindow && !states.has(State::defunct)
                      && (reading->role == AtSpi::Role::filler || reading->role == AtSpi::Role::scrollPane);
    if (states.isGone() && !isPlainBox) return reading->then({});
    // What is not shown is a closed menu or a page behind another, unless one can scroll to it.
    bool saysWhetherShown = !isGtk4 && !(hasOpenMenu && isMenuEntry(reading->role));
    bool isHidden =
        !states.has(State::visible)
        || (saysWhetherShown && !states.has(State::showing) && inWindow && !reading->place.mayScroll());
    isHidden = isHidden && !reading->place.isInMenu;
    // Firefox and Thunderbird call a box in their questions hidden, while the question that stands in it is shown.
    reading->isHiddenBox =
        inWindow && isHidden
        && (isPlainBox || (states.has(State::visible) && reading->role == AtSpi::Role::section));
    if (inWindow && isHidden && !reading->isHiddenBox) return reading->then({});

    auto role = reading->role;
    reading->next = &ElementReader::readContents;
    property(reading, AtSpi::accessible, "Name",
             [](Reading& reading, const QVariant& answer) { reading.facts.title = answer.toString(); });
    property(reading, AtSpi::accessible, "Description",
             [](Reading& reading, const QVariant& answer) { reading.facts.description = answer.toString(); });
    // In pixels. GTK 4 does not know where it is on the screen.
    ask(reading, AtSpi::component, "GetExtents", {knowsPlaces ? AtSpi::onScreen : AtSpi::inWindow},
        [](Reading& reading, const QVariant& answer) { reading.facts.frame = AtSpi::box(answer); });
    bool isNamed = isWritable(role, states) || role == AtSpi::Role::comboBox
                   || (isGtk4 && role == AtSpi::Role::menuItem);
    if (isNamed || role == AtSpi::Role::staticText || role == AtSpi::Role::spinButton
        || role == AtSpi::Role::link || (role == AtSpi::Role::pushButton && (drawsOwnFrame || showsPages))) {
        ask(reading, AtSpi::accessible, "GetAttributes", {},
            [](Reading& reading, const QVariant& answer) { reading.attributes = AtSpi::attributes(answer); });
    }
    if (isNamed) {
        ask(reading, AtSpi::accessible, "GetRelationSet", {},
            [](Reading& reading, const QVariant& answer) { reading.namedBy = AtSpi::labelOf(answer); });
    }
    if (isDialog(role)) {
        property(reading, AtSpi::accessible, "Parent",
                 [](Reading& reading, const QVariant& answer) { reading.parent = AtSpi::handle(answer); });
    }
    static const std::set<AtSpi::Role> sayNothing{
        AtSpi::Role::pushButton, AtSpi::Role::menu,      AtSpi::Role::menuItem,
        AtSpi::Role::menuBar,    AtSpi::Role::image,     AtSpi::Role::toolBar,
        AtSpi::Role::frame,      AtSpi::Role::scrollBar, AtSpi::Role::scrollPane};
    if (!sayNothing.contains(role)) {
        ask(reading, AtSpi::accessible, "GetInterfaces", {},
            [](Reading& reading, const QVariant& answer) { reading.interfaces = answer.toStringList(); });
    }
    if (!inWindow || role == AtSpi::Role::scrollBar) return;
    if (states.has(State::managesDescendants)) {
        // A sheet has billions of cells.
        property(reading, AtSpi::accessible, "ChildCount", [](Reading& reading, const QVariant& answer) {
            reading.hasFewChildren = answer.toInt() <= mostManagedChildren;
        });
    } else {
        ask(reading, AtSpi::accessible, "GetChildren", {},
            [](Reading& reading, const QVariant& answer) { reading.children = AtSpi::handles(answer); });
    }
    if (isPlainBox && states.isGone()) {
        ask(reading, AtSpi::accessible, "GetChildAtIndex", {0}, [](Reading& reading, const QVariant& answer) {
            auto page = AtSpi::handle(answer);
            if (page && reading.children.empty()) reading.children.push_back(*page);
        });
    }
}

// GTK 4 before 4.10 names a button by itself and by the text in it: "Delete Delete", "_Discard… Discard…".
static QString saidOnce(const QString& name) {
    for (qsizetype space = name.indexOf(' '); space > 0; space = name.indexOf(' ', space + 1)) {
        auto text = name.sliced(space + 1);
        if (name.first(space).remove('_') == text) return text;
    }
    return name;
}

void ElementReader::readContents(const std::shared_ptr<Reading>& reading) {
    const auto& states = reading->states;
    auto role = reading->role;
    auto& facts = reading->facts;
    bool writable = isWritable(role, states);

    // "GtkButton", "EditorSourceView".
    static const QRegularExpression className("^(?:Gtk|Adw)[A-Z]\\w+$|^[A-Z][a-z]+(?:[A-Z][a-z]+)*(?:View|"
                                              "Button|Entry|Row|Cell|Box|Bar|Bin|Widget)$");
    if (isGtk4 && facts.title.contains(className)) {
        if (facts.title == "GtkFileChooserWidget") facts.identifier = "open-panel";
        facts.title.clear();
    }
    if (isGtk4) facts.title = saidOnce(facts.title);

    facts.role = roleOf(role);
    // The chosen tab of Qt's apps says that it has the keyboard, wherever that is.
    facts.focused = states.has(State::focused) && !(isQt && role == AtSpi::Role::pageTab);
    facts.selected = states.has(State::selected);
    facts.enabled = states.has(State::enabled) || states.has(State::sensitive);
    facts.isDefault = states.has(State::isDefault);
    if (isDialog(role)) {
        bool isWindow = reading->parent && reading->parent->id.endsWith("/root");
        facts.role = isWindow ? Role::window : Role::dialog;
        facts.subrole = Subrole::dialog;
        if (role == AtSpi::Role::fileChooser) facts.identifier = "open-panel";
    }
    if (writable) {
        bool isArea = states.has(State::multiLine) || role == AtSpi::Role::terminal
                      || !(isField(role) || role == AtSpi::Role::comboBox);
        facts.role = isArea                                               ? Role::textArea
                     : role == AtSpi::Role::comboBox                      ? Role::comboBox
                     : reading->attributes["text-input-type"] == "search" ? Role::searchField
                                                                          : Role::textField;
        if (role == AtSpi::Role::passwordText) facts.subrole = Subrole::password;
        if (role == AtSpi::Role::terminal) facts.subrole = Subrole::terminal;
        facts.placeholder = reading->attributes["placeholder-text"];
        if (facts.placeholder.isEmpty()) facts.placeholder = reading->attributes["placeholder"];
    }
    if (role == AtSpi::Role::listItem && states.has(State::selectable)) facts.role = Role::row;
    reading->isItemOfText = role == AtSpi::Role::listItem && facts.role == Role::group;
    if (role == AtSpi::Role::listItem && states.has(State::selected)) facts.value = "1";
    if (reading->attributes["tag"] == "img") facts.role = Role::image;
    // Many a site draws its buttons as links: what people take for a button is one.
    static const QRegularExpression drawnAsButton("(?:^|[\\s_-])(?:btn|button|cta)(?:$|[\\s_-])",
                                                  QRegularExpression::CaseInsensitiveOption);
    if (facts.role == Role::link && reading->attributes["class"].contains(drawnAsButton)) {
        facts.role = Role::button;
        facts.identifier = "link";
    }
    // Qt forgets what the controls are that were made in a box that was switched off. A click still tells the person.
    bool isForgotten = isQt && role == AtSpi::Role::filler && states.has(State::focusable);
    if (isForgotten && reading->children.empty() && !facts.title.isEmpty()) facts.role = Role::button;
    if (role == AtSpi::Role::form) facts.subrole = Subrole::form;
    if (role == AtSpi::Role::statusBar) facts.identifier = "status-bar";
    static const std::set<AtSpi::Role> open{AtSpi::Role::comboBox, AtSpi::Role::menu,
                                            AtSpi::Role::menuItem, AtSpi::Role::treeItem,
                                            AtSpi::Role::tableRow, AtSpi::Role::listItem};
    facts.isFolded = states.has(State::expandable) && !states.has(State::expanded)
                     && !states.has(State::hasPopup) && !open.contains(role);
    if (role == AtSpi::Role::pushButton && reading->attributes["tag"] == "input") {
        // "CV: plans.txt" in Chromium, "CV Browse… plans.txt" in Firefox.
        static const QRegularExpression chosen("(?:: |…\\s*)(\\S.*)$");
        if (auto found = chosen.match(facts.title); found.hasMatch()) {
            facts.identifier = "file-field";
            facts.value = found.captured(1);
        }
    }
    // Chromium draws the buttons of its window itself.
    if (reading->attributes["class"] == "FrameCaptionButton") facts.subrole = Subrole::windowButton;
    if (canBeTicked(role)) facts.value = states.has(State::checked) || states.has(State::pressed) ? "1" : "0";
    // Firefox and GTK put what has no place on the screen far away, or give it no size.
    if (facts.frame && (facts.frame->width() < 0 || facts.frame->x() < -1e6)) facts.frame.reset();
    // LibreOffice keeps a second menu bar of no height.
    if (reading->place.mayScroll && role == AtSpi::Role::menuBar && facts.frame && facts.frame->isEmpty())
        return reading->then({});
    bool holdsOthers = !reading->children.empty() || reading->hasFewChildren;
    bool isNowhere = !facts.frame && (!holdsOthers || facts.role == Role::menuItem);
    if (reading->place.mayScroll && isNowhere && !reading->place.isInMenu)
        return reading->then({.isNowhere = true});

    reading->next = &ElementReader::tell;
    // Until all questions are asked.
    ++reading->waiting;
    bool hasText = reading->interfaces.contains(AtSpi::textInterface) && role != AtSpi::Role::passwordText;
    bool isSheet =
        states.has(State::managesDescendants) && !reading->hasFewChildren && role == AtSpi::Role::table;
    bool mayBeText = role == AtSpi::Role::tableCell || facts.role == Role::group
                     || facts.role == Role::staticText || facts.role == Role::heading
                     || facts.role == Role::link || facts.role == Role::cell || facts.role == Role::row
                     || role == AtSpi::Role::icon;
    if (hasText
        && (writable || role == AtSpi::Role::spinButton || role == AtSpi::Role::comboBox
            || (facts.title.isEmpty() && mayBeText) || role == AtSpi::Role::tableCell
            || reading->isItemOfText)) {
        property(reading, AtSpi::textInterface, "CharacterCount",
                 [](Reading& reading, const QVariant& answer) {
                     reading.length = std::min(answer.toInt(), mostText);
                 });
        reading->next = &ElementReader::readText;
    } else if ((role == AtSpi::Role::slider || role == AtSpi::Role::progressBar)
               && reading->interfaces.contains(AtSpi::value)) {
        property(reading, AtSpi::value, "CurrentValue", [](Reading& reading, const QVariant& answer) {
            if (answer.isValid()) reading.facts.value = QString::number(answer.toDouble());
        });
    }
    if (reading->namedBy && (facts.title.isEmpty() || role == AtSpi::Role::comboBox)) {
        ++reading->waiting;
        m_questions.property(
            *reading->namedBy, AtSpi::accessible, "Name",
            stored(reading, [](Reading& reading, const QVariant& answer) {
                auto name = answer.toString();
                // Firefox counts what is chosen among the words of the label.
                if (name.isEmpty() || (!reading.facts.title.isEmpty() && name.contains(reading.facts.title)))
                    return;
                // A list to choose from calls itself what is chosen.
                if (!reading.facts.title.isEmpty()) reading.facts.value = reading.facts.title;
                reading.facts.title = name;
            }));
    }
    // From 4.18 on the entries of its menus have no name, and what names them tells only its text.
    if (reading->namedBy && isGtk4 && facts.title.isEmpty()) {
        constexpr int longest = 200;
        ++reading->waiting;
        m_questions.ask(*reading->namedBy, AtSpi::textInterface, "GetText", {0, longest},
                        stored(reading, [](Reading& reading, const QVariant& answer) {
                            if (reading.facts.title.isEmpty()) reading.facts.title = answer.toString();
                        }));
    }
    // Browsers ask for that one floor down.
    if (role == AtSpi::Role::comboBox && !writable) {
        readChoice(reading, reading->element);
        if (!reading->children.empty()) readChoice(reading, reading->children.front());
        // Thunderbird's list of senders calls its menu by what is chosen there, and may tell no more.
        if (showsPages && !reading->children.empty()) {
            ++reading->waiting;
            m_questions.property(reading->children.front(), AtSpi::accessible, "Name",
                                 stored(reading, [](Reading& reading, const QVariant& answer) {
                                     if (reading.choice.isEmpty()) reading.choice = answer.toString();
                                 }));
        }
    }
    if (role == AtSpi::Role::documentWeb) {
        ask(reading, AtSpi::document, "GetAttributes", {}, [](Reading& reading, const QVariant& answer) {
            auto attributes = AtSpi::attributes(answer);
            auto address = attributes["URI"].isEmpty() ? attributes["DocURL"] : attributes["URI"];
            if (!address.isEmpty()) reading.facts.address = QUrl(address);
        });
        if (!writable) reading->next = &ElementReader::readEditor;
    }
    if (reading->hasFewChildren) {
        ask(reading, AtSpi::accessible, "GetChildren", {},
            [](Reading& reading, const QVariant& answer) { reading.children = AtSpi::handles(answer); });
    }
    if (isSheet && facts.frame && reading->place.mayScroll) {
        reading->next = &ElementReader::readCorners;
        auto inside = facts.frame->toRect().adjusted(10, 10, -10, -10);
        ask(reading, AtSpi::component, "GetAccessibleAtPoint", {inside.left(), inside.top(), 0u},
            [](Reading& reading, const QVariant& answer) { reading.corners[0] = AtSpi::handle(answer); });
        ask(reading, AtSpi::component, "GetAccessibleAtPoint", {inside.right(), inside.bottom(), 0u},
            [](Reading& reading, const QVariant& answer) { reading.corners[1] = AtSpi::handle(answer); });
    }
    goOn(reading);
}

// A sheet has billions of cells. Those that can be seen lie between the first and the last of them.
void ElementReader::readCorners(const std::shared_ptr<Reading>& reading) {
    reading->next = &ElementReader::readCells;
    if (!reading->corners[0] || !reading->corners[1]) return tell(reading);
    for (int corner : {0, 1}) {
        ++reading->waiting;
        m_questions.ask(*reading->corners[corner], AtSpi::accessible, "GetIndexInParent", {},
                        [this, reading, corner](const QVariant& answer) {
                            int index = answer.toInt();
                            auto place = [&](const QString& method, int& to) {
                                ++reading->waiting;
                                m_questions.ask(reading->element, AtSpi::table, method, {index},
                                                [this, reading, &to](const QVariant& answer) {
                                                    to = answer.toInt();
                                                    goOn(reading);
                                                });
                            };
                            place("GetRowAtIndex", reading->rows[corner]);
                            place("GetColumnAtIndex", reading->columns[corner]);
                            goOn(reading);
                        });
    }
}

void ElementReader::readCells(const std::shared_ptr<Reading>& reading) {
    reading->next = &ElementReader::tell;
    constexpr int mostRows = 60, mostColumns = 30;
    m_firstCell = *reading->corners[0];
    const auto& [top, bottom] = reading->rows;
    const auto& [left, right] = reading->columns;
    ++reading->waiting;
    for (int row = top; row <= std::min(bottom, top + mostRows); ++row) {
        for (int column = left; column <= std::min(right, left + mostColumns); ++column) {
            ask(reading, AtSpi::table, "GetAccessibleAt", {row, column},
                [](Reading& reading, const QVariant& answer) {
                    if (auto cell = AtSpi::handle(answer)) reading.children.push_back(std::move(*cell));
                });
        }
    }
    goOn(reading);
}

void ElementReader::readChoice(const std::shared_ptr<Reading>& reading, const ElementHandle& list) {
    ++reading->waiting;
    m_questions.ask(list, AtSpi::selection, "GetSelectedChild", {0}, [this, reading](const QVariant& answer) {
        if (auto chosen = AtSpi::handle(answer)) {
            ++reading->waiting;
            m_questions.property(*chosen, AtSpi::accessible, "Name",
                                 stored(reading, [](Reading& reading, const QVariant& answer) {
                                     if (reading.choice.isEmpty()) reading.choice = answer.toString();
                                 }));
        }
        goOn(reading);
    });
}

void ElementReader::readText(const std::shared_ptr<Reading>& reading) {
    reading->next = &ElementReader::readWritten;
    if (reading->length <= 0) {
        // Chromium shows the day, month and year of a date without having them as texts.
        reading->facts.value = reading->attributes["valuetext"];
        return tell(reading);
    }
    // GTK 4 knows no "up to the end".
    ask(reading, AtSpi::textInterface, "GetText", {0, reading->length},
        [](Reading& reading, const QVariant& answer) {
            auto text = answer.toString();
            if (text.endsWith(QChar(QChar::ByteOrderMark))) text.chop(1);
            reading.facts.value = text;
        });
}

// Evolution writes its letters in a page that says neither that it can be written nor what stands in it.
void ElementReader::readEditor(const std::shared_ptr<Reading>& reading) {
    auto& facts = reading->facts;
    if (!facts.address || facts.address->scheme() != "evo-file") return tell(reading);
    facts.role = Role::textArea;
    facts.title = "Message body";
    facts.value = "";
    facts.address.reset();
    reading->next = &ElementReader::readEdited;
    property(reading, AtSpi::accessible, "ChildCount",
             [](Reading& reading, const QVariant& answer) { reading.length = answer.toInt(); });
}

void ElementReader::readEdited(const std::shared_ptr<Reading>& reading) {
    reading->next = &ElementReader::tell;
    if (reading->length <= 0) return tell(reading);
    reading->written.text = QString(std::min(reading->length, reading->mostPieces), elementInText);
    readInside(reading, reading->element, reading->written);
}

// An answer to a letter holds that letter too.
void ElementReader::readWritten(const std::shared_ptr<Reading>& reading) {
    reading->next = &ElementReader::tell;
    auto text = reading->facts.value.value_or("");
    reading->facts.value = QString(text).remove(elementInText);
    // Chromium tells the texts of a box once more, each as an element in its place: among the prices of a list each stands beside
    // what it belongs to.
    bool areElements =
        text.count(elementInText) > 0 && qsizetype(reading->children.size()) > text.count(elementInText);
    if (areElements && reading->facts.role == Role::group) reading->facts.value.reset();
    bool holdsMore = isWritable(reading->role, reading->states) && text.contains(elementInText);
    if (!holdsMore) return tell(reading);
    reading->written.text = text;
    readInside(reading, reading->element, reading->written);
}

void ElementReader::readInside(const std::shared_ptr<Reading>& reading, const ElementHandle& element,
                               TextPiece& piece) {
    ++reading->waiting;
    m_questions.ask(
        element, AtSpi::accessible, "GetChildren", {}, [this, reading, &piece](const QVariant& answer) {
            auto children = AtSpi::handles(answer);
            auto count = std::min<qsizetype>(
                {qsizetype(children.size()), piece.text.count(elementInText), reading->mostPieces});
            reading->mostPieces -= int(count);
            piece.inside.resize(size_t(count));
            for (size_t i = 0; i < piece.inside.size(); ++i) readPiece(reading, children[i], piece.inside[i]);
            goOn(reading);
        });
}

void ElementReader::readPiece(const std::shared_ptr<Reading>& reading, const ElementHandle& element,
                              TextPiece& piece) {
    reading->waiting += 2;
    m_questions.ask(element, AtSpi::accessible, "GetRole", {},
                    [this, reading, &piece](const QVariant& answer) {
                        piece.isInline = AtSpi::Role(answer.toUInt()) == AtSpi::Role::link;
                        goOn(reading);
                    });
    m_questions.ask(element, AtSpi::textInterface, "GetText", {0, -1},
                    [this, reading, element, &piece](const QVariant& answer) {
                        piece.text = answer.toString().left(mostText);
                        if (piece.text.contains(elementInText)) readInside(reading, element, piece);
                        goOn(reading);
                    });
}

void ElementReader::tell(const std::shared_ptr<Reading>& reading) {
    auto& facts = reading->facts;
    if (!reading->written.inside.empty()) facts.value = reading->written.whole().left(mostText);
    bool says = facts.value && !facts.value->trimmed().isEmpty();
    if (reading->isHiddenBox) {
        // With its scroll bars.
        bool holdsOne = reading->children.size() <= (reading->role == AtSpi::Role::scrollPane ? 3 : 1);
        if (reading->children.empty() || (!holdsOne && reading->role != AtSpi::Role::section))
            return reading->then({});
        facts = {.role = Role::group, .frame = facts.frame};
        return reading->then({std::move(facts), std::move(reading->children)});
    }
    // Evolution shows its files as icons with a text below.
    if (reading->role == AtSpi::Role::icon && facts.title.isEmpty() && says) {
        facts.title = *facts.value;
        facts.value.reset();
    }
    // A list without a name goes by what is chosen in it.
    if (facts.title.isEmpty()) {
        facts.title = reading->choice;
    } else if (!reading->choice.isEmpty() && reading->choice != facts.title) {
        facts.value = reading->choice;
    }
    // Firefox calls it by all that stands in it, lists within lists included.
    if (says && reading->isItemOfText) facts.title.clear();
    if (reading->role == AtSpi::Role::tableCell && !facts.title.isEmpty() && reading->place.mayScroll) {
        // The cells of a sheet are called by their places, "B5", whatever stands in them. Of the empty ones the first stays, for
        // somebody who begins a new sheet.
        bool isOfSheet = m_firstCell.has_value();
        bool isKept = facts.focused || reading->element == m_firstCell;
        if (isOfSheet && !says && !isKept) return reading->then({});
        if (says && (isOfSheet || !facts.title.contains(*facts.value))) facts.title += " " + *facts.value;
    }
    if (facts.title.isEmpty()) {
        bool canBeChosen =
            reading->states.has(State::selectable) || reading->states.has(State::focusable) || facts.focused;
        bool isTablesFrame = (facts.role == Role::row || facts.role == Role::cell) && !says && !canBeChosen;
        if (isTablesFrame) facts.role = Role::group;
        // Web pages have texts in boxes of all kinds.
        if (facts.role == Role::group && says) facts.role = Role::staticText;
        // The list of a closed choice.
        if (facts.role == Role::menuItem) facts.role = Role::menu;
    }
    reading->then({std::move(facts), std::move(reading->children)});
}

} // namespace orvane
