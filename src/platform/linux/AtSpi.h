// Asks apps about their windows over the accessibility bus. Hundreds of questions are under way at once: one after the other
// they would take ten times as long. Blocks; for one worker at a time.
//
//     questions.ask(element, "org.a11y.atspi.Accessible", "GetRole", {}, [&](const QVariant& role) { … });
//     questions.finish();
#pragma once

#include "platform/ElementTree.h"

#include <QDBusConnection>
#include <QDBusPendingCall>
#include <QDeadlineTimer>

#include <deque>
#include <functional>

namespace orvane::AtSpi {

// The roles and states that we use, with the protocol's numbers.
enum class Role {
    alert = 2,
    checkBox = 7,
    checkMenuItem = 8,
    columnHeader = 10,
    comboBox = 11,
    dialog = 16,
    directoryPane = 17,
    fileChooser = 19,
    filler = 20,
    frame = 23,
    icon = 26,
    image = 27,
    label = 29,
    list = 31,
    listItem = 32,
    menu = 33,
    menuBar = 34,
    menuItem = 35,
    pageTab = 37,
    pageTabList = 38,
    passwordText = 40,
    popupMenu = 41,
    progressBar = 42,
    pushButton = 43,
    radioButton = 44,
    radioMenuItem = 45,
    rowHeader = 47,
    scrollBar = 48,
    scrollPane = 49,
    slider = 51,
    spinButton = 52,
    splitPane = 53,
    statusBar = 54,
    table = 55,
    tableCell = 56,
    tableColumnHeader = 57,
    tableRowHeader = 58,
    terminal = 60,
    text = 61,
    toggleButton = 62,
    toolBar = 63,
    tree = 65,
    treeTable = 66,
    viewport = 68,
    window = 69,
    application = 75,
    entry = 79,
    heading = 83,
    section = 85,
    form = 87,
    link = 88,
    paragraph = 73,
    tableRow = 90,
    treeItem = 91,
    documentWeb = 95,
    listBox = 98,
    staticText = 116,
    pushButtonMenu = 129,
};
enum class State {
    active = 1,
    checked = 4,
    defunct = 6,
    editable = 7,
    enabled = 8,
    expandable = 9,
    expanded = 10,
    focusable = 11,
    focused = 12,
    modal = 16,
    multiLine = 17,
    pressed = 20,
    selectable = 22,
    selected = 23,
    sensitive = 24,
    showing = 25,
    visible = 30,
    managesDescendants = 31,
    isDefault = 39,
    hasPopup = 42,
};

class States {
public:
    States() = default;
    explicit States(const QVariant& answer);
    bool has(State state) const { return m_bits >> int(state) & 1; }
    // An element that has gone reports no states, or `defunct`.
    bool isGone() const { return m_bits == 0 || has(State::defunct); }

private:
    quint64 m_bits = 0;
};

std::optional<ElementHandle> handle(const QVariant& answer);
std::vector<ElementHandle> handles(const QVariant& answer);
std::optional<QRectF> box(const QVariant& answer);
// The element that labels this one, found in its relations.
std::optional<ElementHandle> labelOf(const QVariant& relations);
std::map<QString, QString> attributes(const QVariant& answer);

inline void store(const QVariant& answer, QString& to) { to = answer.toString(); }
inline void store(const QVariant& answer, QStringList& to) { to = answer.toStringList(); }
inline void store(const QVariant& answer, int& to) { to = answer.toInt(); }
inline void store(const QVariant& answer, Role& to) { to = Role(answer.toUInt()); }
inline void store(const QVariant& answer, States& to) { to = States(answer); }
inline void store(const QVariant& answer, std::optional<QRectF>& to) { to = box(answer); }
inline void store(const QVariant& answer, std::optional<ElementHandle>& to) { to = handle(answer); }
inline void store(const QVariant& answer, std::vector<ElementHandle>& to) { to = handles(answer); }
inline void store(const QVariant& answer, std::map<QString, QString>& to) { to = attributes(answer); }
// Stores the answer to a question: questions.property(element, accessible, "Name", into(name)).
template <class Value>
auto into(Value& value) {
    return [&value](const QVariant& answer) { store(answer, value); };
}

class Questions {
public:
    // Gets the answer's value, or a list if it has several; an invalid one when none came in time.
    using Then = std::function<void(const QVariant& answer)>;

    explicit Questions(QDBusConnection bus) : m_bus(std::move(bus)) {}

    void ask(const ElementHandle& element, const QString& interface, const QString& method,
             QVariantList arguments, Then then);
    void property(const ElementHandle& element, const QString& interface, const QString& name, Then then);

    // Gives an app that has proved to answer all the remaining time, for a list of thousands of elements. Before this call,
    // each answer has a fraction of a second.
    void waitUntil(QDeadlineTimer deadline) { m_deadline = deadline; }

    // So many questions are under way that new work should wait.
    bool areMany() const { return m_underWay.size() >= 100; }
    // Waits for the answer to the oldest question. False when none is under way.
    bool takeAnswer();
    void finish() {
        while (takeAnswer()) {
        }
    }

private:
    struct Asked {
        QDBusPendingCall call;
        Then then;
    };
    QDBusConnection m_bus;
    std::optional<QDeadlineTimer> m_deadline;
    std::deque<Asked> m_underWay;
};

// All apps are its children.
inline const ElementHandle desktop{"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"};

inline const QString accessible = "org.a11y.atspi.Accessible";
inline const QString component = "org.a11y.atspi.Component";
// The origin of the positions that `component` reports.
constexpr uint onScreen = 0, inWindow = 1;
inline const QString textInterface = "org.a11y.atspi.Text";
inline const QString editableText = "org.a11y.atspi.EditableText";
inline const QString action = "org.a11y.atspi.Action";
inline const QString value = "org.a11y.atspi.Value";
inline const QString table = "org.a11y.atspi.Table";
inline const QString selection = "org.a11y.atspi.Selection";
inline const QString document = "org.a11y.atspi.Document";

} // namespace orvane::AtSpi
