#include "platform/linux/ElementReader.h"

#include "platform/linux/TextChanges.h"

#include <QDBusArgument>
#include <QRegularExpression>

namespace orvane {

using AtSpi::State;
using AtSpi::States;

static constexpr int mostText = ElementFacts::mostText;
static constexpr QChar elementInText = TextChange::object;

// A text and the elements in it: paragraphs, quotations, links.
struct TextPiece {
    QString text;
    bool isInline = false;
    // One for each marked place in the text.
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

// Anything that takes text, parts of web pages included.
static bool canBeWritten(AtSpi::Role role, const States& states) {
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
        {AtSpi::Role::directoryPane, Role::scrollArea},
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

// The answers that it waits for keep it alive.
struct ElementReader::Reading : std::enable_shared_from_this<Reading> {
    using Store = std::function<void(const QVariant& answer)>;

    Reading(ElementReader& reader, const ElementHandle& element, Place place, Then then)
        : reader(reader), element(element), place(std::move(place)), then(std::move(then)) {}

    ElementReader& reader;
    const ElementHandle element;
    const Place place;
    const Then then;
    const Toolkit& toolkit = reader.m_toolkit;
    const bool isInWindow = bool(place.mayScroll);

    AtSpi::Role role = AtSpi::Role(0);
    States states;
    QStringList interfaces;
    std::map<QString, QString> attributes;
    std::optional<ElementHandle> parent, namedBy;
    ElementFacts facts;
    std::vector<ElementHandle> children;
    bool isWritable = false;
    bool hasFewChildren = false;
    // The element itself is hidden, but its contents may be visible.
    bool isHiddenBox = false;
    // An item of a list of text, as in pages and documents, and not of a list to choose from.
    bool isItemOfText = false;
    // The chosen entry of a closed list.
    QString choice;
    // The cells in two corners of a sheet's visible part, and their positions in the sheet.
    std::optional<ElementHandle> corners[2];
    int rows[2] = {}, columns[2] = {};
    int length = 0;
    TextPiece written;
    int mostPieces = 500;

    // The number of missing answers, and the step that follows them.
    int waiting = 0;
    void (Reading::*next)() = &Reading::readFacts;

    AtSpi::Questions::Then stored(Store store) {
        ++waiting;
        return [self = shared_from_this(), store = std::move(store)](const QVariant& answer) {
            store(answer);
            self->goOn();
        };
    }
    void ask(const ElementHandle& of, const QString& interface, const QString& method, QVariantList arguments,
             Store store) {
        reader.m_questions.ask(of, interface, method, std::move(arguments), stored(std::move(store)));
    }
    void property(const ElementHandle& of, const QString& interface, const QString& name, Store store) {
        reader.m_questions.property(of, interface, name, stored(std::move(store)));
    }
    void askChildren() { ask(element, AtSpi::accessible, "GetChildren", {}, AtSpi::into(children)); }
    void goOn() {
        if (--waiting == 0) (this->*next)();
    }

    void readFacts() {
        // Evolution's editor is a page of another program, and the boxes around it report no states.
        bool isPlainBox = isInWindow && !states.has(State::defunct)
                          && (role == AtSpi::Role::filler || role == AtSpi::Role::scrollPane);
        if (states.isGone() && !isPlainBox) return then({});
        // An element that is not showing is in a closed menu or on a hidden page, unless one can scroll to it.
        bool saysWhetherShown = !toolkit.saysOnlyVisible && !(reader.hasSilentMenu && isMenuEntry(role));
        bool isHidden =
            !states.has(State::visible)
            || (saysWhetherShown && !states.has(State::showing) && isInWindow && !place.mayScroll());
        isHidden = isHidden && !place.isInMenu;
        // Firefox and Thunderbird report a box in their dialogs as hidden, although the question inside it is visible.
        isHiddenBox = isInWindow && isHidden
                      && (isPlainBox || (states.has(State::visible) && role == AtSpi::Role::section));
        if (isInWindow && isHidden && !isHiddenBox) return then({});

        next = &Reading::readContents;
        isWritable = canBeWritten(role, states);
        property(element, AtSpi::accessible, "Name", AtSpi::into(facts.title));
        property(element, AtSpi::accessible, "Description", AtSpi::into(facts.description));
        // In pixels.
        ask(element, AtSpi::component, "GetExtents", {reader.knowsPlaces ? AtSpi::onScreen : AtSpi::inWindow},
            AtSpi::into(facts.frame));
        bool isNamed = isWritable || role == AtSpi::Role::comboBox
                       || (toolkit.namesByClass && role == AtSpi::Role::menuItem);
        if (isNamed || role == AtSpi::Role::staticText || role == AtSpi::Role::spinButton
            || role == AtSpi::Role::link || (role == AtSpi::Role::pushButton && toolkit.showsPages))
            ask(element, AtSpi::accessible, "GetAttributes", {}, AtSpi::into(attributes));
        if (isNamed) {
            ask(element, AtSpi::accessible, "GetRelationSet", {},
                [this](const QVariant& answer) { namedBy = AtSpi::labelOf(answer); });
        }
        if (isDialog(role)) property(element, AtSpi::accessible, "Parent", AtSpi::into(parent));
        static const std::set<AtSpi::Role> sayNothing{
            AtSpi::Role::pushButton, AtSpi::Role::menu,      AtSpi::Role::menuItem,
            AtSpi::Role::menuBar,    AtSpi::Role::image,     AtSpi::Role::toolBar,
            AtSpi::Role::frame,      AtSpi::Role::scrollBar, AtSpi::Role::scrollPane};
        if (!sayNothing.contains(role))
            ask(element, AtSpi::accessible, "GetInterfaces", {}, AtSpi::into(interfaces));
        if (!isInWindow || role == AtSpi::Role::scrollBar) return;
        if (states.has(State::managesDescendants)) {
            // A sheet has billions of cells.
            property(element, AtSpi::accessible, "ChildCount", [this](const QVariant& answer) {
                hasFewChildren = answer.toInt() <= mostManagedChildren;
            });
        } else {
            askChildren();
        }
        if (isPlainBox && states.isGone()) {
            ask(element, AtSpi::accessible, "GetChildAtIndex", {0}, [this](const QVariant& answer) {
                auto page = AtSpi::handle(answer);
                if (page && children.empty()) children.push_back(*page);
            });
        }
    }

    void describe() {
        facts.role = roleOf(role);
        facts.focused =
            states.has(State::focused) && !(toolkit.givesTabsFocus && role == AtSpi::Role::pageTab);
        facts.selected = states.has(State::selected);
        facts.enabled = states.has(State::enabled) || states.has(State::sensitive);
        facts.isDefault = states.has(State::isDefault);
        if (isDialog(role)) {
            facts.role = parent && parent->id.endsWith("/root") ? Role::window : Role::dialog;
            facts.subrole = Subrole::dialog;
            if (role == AtSpi::Role::fileChooser) facts.identifier = "open-panel";
        }
        if (isWritable) describeField();
        if (role == AtSpi::Role::listItem && states.has(State::selectable)) facts.role = Role::row;
        isItemOfText = role == AtSpi::Role::listItem && facts.role == Role::group;
        if (role == AtSpi::Role::listItem && states.has(State::selected)) facts.value = "1";
        if (role == AtSpi::Role::form) facts.subrole = Subrole::form;
        if (role == AtSpi::Role::statusBar) facts.identifier = "status-bar";
        bool isHeader = role == AtSpi::Role::columnHeader || role == AtSpi::Role::tableColumnHeader;
        if (isHeader && toolkit.keepsOldRows) facts.identifier = "sorts-unseen";
        static const std::set<AtSpi::Role> open{AtSpi::Role::comboBox, AtSpi::Role::menu,
                                                AtSpi::Role::menuItem, AtSpi::Role::treeItem,
                                                AtSpi::Role::tableRow, AtSpi::Role::listItem};
        facts.isFolded = states.has(State::expandable) && !states.has(State::expanded)
                         && !states.has(State::hasPopup) && !open.contains(role);
        if (canBeTicked(role))
            facts.value = states.has(State::checked) || states.has(State::pressed) ? "1" : "0";
    }

    void describeField() {
        bool isArea = states.has(State::multiLine) || role == AtSpi::Role::terminal
                      || !(isField(role) || role == AtSpi::Role::comboBox);
        facts.role = isArea                                      ? Role::textArea
                     : role == AtSpi::Role::comboBox             ? Role::comboBox
                     : attributes["text-input-type"] == "search" ? Role::searchField
                                                                 : Role::textField;
        if (role == AtSpi::Role::passwordText) facts.subrole = Subrole::password;
        if (role == AtSpi::Role::terminal) facts.subrole = Subrole::terminal;
        facts.placeholder = attributes["placeholder-text"];
        if (facts.placeholder.isEmpty()) facts.placeholder = attributes["placeholder"];
    }

    // Qt reports controls that were created in a disabled box as boxes. They are taken for buttons.
    void describeForgotten() {
        bool isControl = role == AtSpi::Role::filler && states.has(State::focusable) && children.empty();
        if (isControl && !facts.title.isEmpty()) facts.role = Role::button;
    }

    void describeInPage() {
        if (attributes["tag"] == "img") facts.role = Role::image;
        // Many sites draw buttons as links, and people call those buttons.
        static const QRegularExpression drawnAsButton("(?:^|[\\s_-])(?:btn|button|cta)(?:$|[\\s_-])",
                                                      QRegularExpression::CaseInsensitiveOption);
        if (facts.role == Role::link && attributes["class"].contains(drawnAsButton)) {
            facts.role = Role::button;
            facts.identifier = "link";
        }
        if (role == AtSpi::Role::pushButton && attributes["tag"] == "input") {
            // "CV: plans.txt" in Chromium, "CV Browse… plans.txt" in Firefox.
            static const QRegularExpression chosen("(?:: |…\\s*)(\\S.*)$");
            if (auto found = chosen.match(facts.title); found.hasMatch()) {
                facts.identifier = "file-field";
                facts.value = found.captured(1);
            }
        }
        // Chromium draws its window's buttons itself.
        if (attributes["class"] == "FrameCaptionButton") facts.subrole = Subrole::windowButton;
    }

    void dropClass() {
        auto& name = facts.title;
        // "GtkButton", "EditorSourceView".
        static const QRegularExpression className(
            "^(?:Gtk|Adw)[A-Z]\\w+$|^[A-Z][a-z]+(?:[A-Z][a-z]+)*(?:View|"
            "Button|Entry|Row|Cell|Box|Bar|Bin|Widget)$");
        if (name == "GtkFileChooserWidget") facts.identifier = "open-panel";
        if (name.contains(className)) name.clear();
        // GTK 4 before 4.10 repeats a button's text in its name: "Delete Delete", "_Discard… Discard…".
        for (qsizetype space = name.indexOf(' '); space > 0; space = name.indexOf(' ', space + 1)) {
            auto text = name.sliced(space + 1);
            if (name.first(space).remove('_') == text) return void(name = text);
        }
    }

    void readContents() {
        describe();
        if (toolkit.namesByClass) dropClass();
        if (toolkit.forgetsControls) describeForgotten();
        describeInPage();

        // Firefox and GTK place elements that are not on the screen far away, or give them no size.
        if (facts.frame && (facts.frame->width() < 0 || facts.frame->x() < -1e6)) facts.frame.reset();
        // LibreOffice has a second menu bar of no height.
        if (isInWindow && role == AtSpi::Role::menuBar && facts.frame && facts.frame->isEmpty())
            return then({});
        bool isNowhere =
            !facts.frame && ((children.empty() && !hasFewChildren) || facts.role == Role::menuItem);
        if (isInWindow && isNowhere && !place.isInMenu) return then({.isNowhere = true});

        next = &Reading::tell;
        // Holds back the next step until all questions are asked.
        ++waiting;
        askValue();
        if (namedBy) askLabel();
        if (role == AtSpi::Role::comboBox && !isWritable) askChoice();
        if (role == AtSpi::Role::documentWeb) askPage();
        if (hasFewChildren) {
            askChildren();
        } else if (states.has(State::managesDescendants) && role == AtSpi::Role::table && facts.frame
                   && isInWindow) {
            next = &Reading::readCorners;
            auto inside = facts.frame->toRect().adjusted(10, 10, -10, -10);
            ask(element, AtSpi::component, "GetAccessibleAtPoint", {inside.left(), inside.top(), 0u},
                AtSpi::into(corners[0]));
            ask(element, AtSpi::component, "GetAccessibleAtPoint", {inside.right(), inside.bottom(), 0u},
                AtSpi::into(corners[1]));
        }
        goOn();
    }

    void askValue() {
        static const std::set<AtSpi::Role> haveText{AtSpi::Role::spinButton, AtSpi::Role::comboBox,
                                                    AtSpi::Role::tableCell};
        static const std::set<Role> mayBeText{Role::group, Role::staticText, Role::heading,
                                              Role::link,  Role::cell,       Role::row};
        bool isText =
            isWritable || haveText.contains(role) || isItemOfText
            || (facts.title.isEmpty() && (mayBeText.contains(facts.role) || role == AtSpi::Role::icon));
        if (isText && role != AtSpi::Role::passwordText && interfaces.contains(AtSpi::textInterface)) {
            property(element, AtSpi::textInterface, "CharacterCount",
                     [this](const QVariant& answer) { length = std::min(answer.toInt(), mostText); });
            next = &Reading::readText;
        } else if ((role == AtSpi::Role::slider || role == AtSpi::Role::progressBar)
                   && interfaces.contains(AtSpi::value)) {
            property(element, AtSpi::value, "CurrentValue", [this](const QVariant& answer) {
                if (answer.isValid()) facts.value = QString::number(answer.toDouble());
            });
        }
    }

    void askLabel() {
        bool isUnnamed = facts.title.isEmpty();
        if (isUnnamed || role == AtSpi::Role::comboBox) {
            property(*namedBy, AtSpi::accessible, "Name", [this](const QVariant& answer) {
                auto name = answer.toString();
                // Firefox includes the choice in the label's text.
                if (name.isEmpty() || (!facts.title.isEmpty() && name.contains(facts.title))) return;
                // Some lists use the choice as their own name.
                if (!facts.title.isEmpty()) facts.value = facts.title;
                facts.title = name;
            });
        }
        // Since GTK 4.18, menu entries have no name, and their labels report only a text.
        if (isUnnamed && toolkit.namesByClass) {
            constexpr int longest = 200;
            ask(*namedBy, AtSpi::textInterface, "GetText", {0, longest}, [this](const QVariant& answer) {
                if (facts.title.isEmpty()) facts.title = answer.toString();
            });
        }
    }

    void askChoice() {
        auto store = [this](const QVariant& answer) {
            if (choice.isEmpty()) choice = answer.toString();
        };
        auto askName = [this, store](const QVariant& answer) {
            if (auto chosen = AtSpi::handle(answer)) property(*chosen, AtSpi::accessible, "Name", store);
        };
        ask(element, AtSpi::selection, "GetSelectedChild", {0}, askName);
        if (children.empty()) return;
        // In browsers, the list's first child knows the choice.
        ask(children.front(), AtSpi::selection, "GetSelectedChild", {0}, askName);
        // Thunderbird's list of senders names its menu after the choice, and may report no more.
        if (toolkit.showsPages) property(children.front(), AtSpi::accessible, "Name", store);
    }

    void askPage() {
        ask(element, AtSpi::document, "GetAttributes", {}, [this](const QVariant& answer) {
            auto known = AtSpi::attributes(answer);
            auto address = known["URI"].isEmpty() ? known["DocURL"] : known["URI"];
            if (!address.isEmpty()) facts.address = QUrl(address);
        });
        if (!isWritable) next = &Reading::readEditor;
    }

    // A sheet has billions of cells. The visible ones lie between the first and the last of them.
    void readCorners() {
        next = &Reading::readCells;
        if (!corners[0] || !corners[1]) return tell();
        for (int corner : {0, 1}) {
            ask(*corners[corner], AtSpi::accessible, "GetIndexInParent", {},
                [=, this](const QVariant& index) {
                    ask(element, AtSpi::table, "GetRowAtIndex", {index.toInt()}, AtSpi::into(rows[corner]));
                    ask(element, AtSpi::table, "GetColumnAtIndex", {index.toInt()},
                        AtSpi::into(columns[corner]));
                });
        }
    }

    void readCells() {
        next = &Reading::tell;
        constexpr int mostRows = 60, mostColumns = 30;
        reader.m_firstCell = *corners[0];
        const auto& [top, bottom] = rows;
        const auto& [left, right] = columns;
        ++waiting;
        for (int row = top; row <= std::min(bottom, top + mostRows); ++row) {
            for (int column = left; column <= std::min(right, left + mostColumns); ++column) {
                ask(element, AtSpi::table, "GetAccessibleAt", {row, column}, [this](const QVariant& answer) {
                    if (auto cell = AtSpi::handle(answer)) children.push_back(std::move(*cell));
                });
            }
        }
        goOn();
    }

    void readText() {
        next = &Reading::readWritten;
        if (length <= 0) {
            // Chromium shows the day, month and year of a date without reporting them as texts, and calls an empty one "0".
            facts.value = attributes["valuetext"];
            if (facts.value == "0" && !attributes["placeholder"].isEmpty())
                facts.value = attributes["placeholder"];
            return tell();
        }
        // GTK 4 does not support -1 for "up to the end".
        ask(element, AtSpi::textInterface, "GetText", {0, length}, [this](const QVariant& answer) {
            auto text = answer.toString();
            if (text.endsWith(QChar(QChar::ByteOrderMark))) text.chop(1);
            facts.value = text;
        });
        if (facts.role != Role::textArea) return;
        ask(element, AtSpi::textInterface, "GetSelection", {0}, [this](const QVariant& answer) {
            int start = answer.toList().value(0).toInt(), end = answer.toList().value(1).toInt();
            if (start >= end) return;
            ask(element, AtSpi::textInterface, "GetText", {start, std::min(end, start + mostText)},
                AtSpi::into(facts.selectedText));
        });
    }

    // Evolution's editor is a page that reports neither that it is editable nor its text.
    void readEditor() {
        if (!facts.address || facts.address->scheme() != "evo-file") return tell();
        facts.role = Role::textArea;
        facts.title = "Message body";
        facts.value = "";
        facts.address.reset();
        next = &Reading::readEdited;
        property(element, AtSpi::accessible, "ChildCount", AtSpi::into(length));
    }

    void readEdited() {
        next = &Reading::tell;
        if (length <= 0) return tell();
        written.text = QString(std::min(length, mostPieces), elementInText);
        readInside(element, written);
    }

    // A reply also contains the quoted letter, as elements in its text.
    void readWritten() {
        next = &Reading::tell;
        auto text = facts.value.value_or("");
        facts.value = QString(text).remove(elementInText);
        // Chromium reports a box's texts again as separate elements. Those are better: in a list, each price stands beside
        // its product.
        bool areElements =
            text.count(elementInText) > 0 && qsizetype(children.size()) > text.count(elementInText);
        if (areElements && facts.role == Role::group) facts.value.reset();
        if (!isWritable || !text.contains(elementInText)) return tell();
        written.text = text;
        readInside(element, written);
    }

    void readInside(const ElementHandle& around, TextPiece& piece) {
        ask(around, AtSpi::accessible, "GetChildren", {}, [this, &piece](const QVariant& answer) {
            auto elements = AtSpi::handles(answer);
            auto count = std::min<qsizetype>(
                {qsizetype(elements.size()), piece.text.count(elementInText), mostPieces});
            mostPieces -= int(count);
            piece.inside.resize(size_t(count));
            for (size_t i = 0; i < piece.inside.size(); ++i) {
                auto& one = piece.inside[i];
                ask(elements[i], AtSpi::accessible, "GetRole", {}, [&one](const QVariant& answer) {
                    one.isInline = AtSpi::Role(answer.toUInt()) == AtSpi::Role::link;
                });
                ask(elements[i], AtSpi::textInterface, "GetText", {0, -1},
                    [this, &one, inside = elements[i]](const QVariant& answer) {
                        one.text = answer.toString().left(mostText);
                        if (one.text.contains(elementInText)) readInside(inside, one);
                    });
            }
        });
    }

    void tell() {
        if (!written.inside.empty()) facts.value = written.whole().left(mostText);
        bool says = facts.value && !facts.value->trimmed().isEmpty();
        if (isHiddenBox) {
            // A scroll pane also holds its scroll bars.
            bool holdsOne = children.size() <= (role == AtSpi::Role::scrollPane ? 3 : 1);
            if (children.empty() || (!holdsOne && role != AtSpi::Role::section)) return then({});
            facts = {.role = Role::group, .frame = facts.frame};
            return then({std::move(facts), std::move(children)});
        }
        // Evolution shows files as icons with a text below.
        if (role == AtSpi::Role::icon && facts.title.isEmpty() && says) {
            facts.title = *facts.value;
            facts.value.reset();
        }
        // A list without a name is named after its choice.
        if (facts.title.isEmpty()) {
            facts.title = choice;
        } else if (!choice.isEmpty() && choice != facts.title) {
            facts.value = choice;
        }
        // Firefox names an item after all its contents, nested lists included.
        if (says && isItemOfText) facts.title.clear();
        if (role == AtSpi::Role::tableCell && !facts.title.isEmpty() && place.mayScroll) {
            // The cells of a sheet are named by their position, "B5", whatever they hold. Empty cells are left out, except
            // the first, which is needed to begin a new sheet.
            bool isOfSheet = reader.m_firstCell.has_value();
            bool isKept = facts.focused || element == reader.m_firstCell;
            if (isOfSheet && !says && !isKept) return then({});
            if (says && (isOfSheet || !facts.title.contains(*facts.value))) facts.title += " " + *facts.value;
        }
        if (facts.title.isEmpty()) {
            bool canBeChosen = states.has(State::selectable) || states.has(State::focusable) || facts.focused;
            bool isTablesFrame =
                (facts.role == Role::row || facts.role == Role::cell) && !says && !canBeChosen;
            if (isTablesFrame) facts.role = Role::group;
            // Web pages have texts in containers of all kinds.
            if (facts.role == Role::group && says) facts.role = Role::staticText;
            // It is the list of a closed choice.
            if (facts.role == Role::menuItem) facts.role = Role::menu;
        }
        then({std::move(facts), std::move(children)});
    }
};

void ElementReader::read(const ElementHandle& element, Place place, Then then) {
    auto reading = std::make_shared<Reading>(*this, element, std::move(place), std::move(then));
    reading->ask(element, AtSpi::accessible, "GetRole", {}, AtSpi::into(reading->role));
    reading->ask(element, AtSpi::accessible, "GetState", {}, AtSpi::into(reading->states));
}

} // namespace orvane
