// Measures how quick the chat feels: the first picture after a start, opening a long conversation, and typing while an
// answer streams in. Draws in software, so the graphics card does not count.
#include "support/Comparison.h"
#include "ui/QmlModule.h"
#include "ui/chat/ChatModel.h"

#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWindow>

using namespace orvane;

namespace {

// A chat on a screen, as the island shows it.
struct Screen {
    // Members are destroyed from the last to the first: the window goes first and takes the panel
    // with it, while the models and the engine that the panel uses still exist.
    SystemClock clock;
    QQmlEngine engine;
    IslandModel island{clock, AppLanguage::vi};
    ChatModel chat{clock, island};
    QQuickWindow window;
    bool drawn = false;

    Screen() {
        QmlModule::add(engine);
        island.setChatOpen(true);
        QQmlComponent component(&engine, QUrl("qrc:/qt-project.org/imports/Orvane/island/IslandPanel.qml"));
        // Initial properties are in place before the panel's bindings are first evaluated, so no
        // binding sees a missing model.
        QObject* panel = component.createWithInitialProperties(
            {{"island", QVariant::fromValue(&island)}, {"chat", QVariant::fromValue(&chat)}});
        if (!panel) qFatal("%s", qPrintable(component.errorString()));
        // The QObject parent makes the window own the panel; the parent item below is what makes
        // it visible. Both are needed.
        panel->setParent(&window);
        qobject_cast<QQuickItem*>(panel)->setParentItem(window.contentItem());
        // The window as context object has the flag set in the thread that processes its events,
        // so a plain bool is enough even if a render thread swaps the frames.
        QObject::connect(&window, &QQuickWindow::frameSwapped, &window, [this] { drawn = true; });
        window.resize(500, 441);
        window.show();
        waitForPicture();
    }

    // The flag is cleared before the update is requested, so an earlier frame cannot end the wait.
    // The request brings a frame even when nothing has changed; without it the loop could wait
    // forever.
    void waitForPicture() {
        drawn = false;
        window.update();
        while (!drawn) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    // Handles events for a full second, so that animations and late work from an earlier row do
    // not fall into the next one.
    void comeToRest() {
        QDeadlineTimer resting(1000);
        while (!resting.hasExpired()) QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }
    // The text field, found without the keyboard focus, which a bare display gives to no window.
    static QQuickItem* field(QQuickItem* item) {
        // An item without a readOnly property gives an invalid value, which counts as false, so
        // such an item is accepted too. The search goes depth first and returns null when nothing
        // fits.
        if (item->flags() & QQuickItem::ItemAcceptsInputMethod && !item->property("readOnly").toBool())
            return item;
        for (QQuickItem* child : item->childItems()) {
            if (auto* found = field(child)) return found;
        }
        return nullptr;
    }
    // Sends the key press straight to the field, because nothing has the focus, and returns after
    // the next frame. The panel must hold an editable field.
    void type(const QString& letter) {
        QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, letter);
        QCoreApplication::sendEvent(field(window.contentItem()), &press);
        waitForPicture();
    }
};

// Questions and answers take turns, beginning with the person: a length of 2 is one question and
// one long answer, 200 is a hundred such pairs.
std::vector<ChatMessage> conversation(int length) {
    std::vector<ChatMessage> messages;
    for (int i = 0; i < length; ++i) {
        bool person = i % 2 == 0;
        messages.push_back(
            {.role = person ? ChatMessage::MessageRole::user : ChatMessage::MessageRole::assistant,
             .content = person ? "Thời tiết ở Huế cuối tuần này thế nào?"
                               : QString("Thứ Bảy có **mưa rào nhẹ**, Chủ nhật trời quang. ").repeated(8)});
    }
    return messages;
}

} // namespace

int main(int argc, char** argv) {
    // Both variables must be set before the application object exists, because it chooses its
    // platform then. A value given from outside is kept.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    if (qEnvironmentVariableIsEmpty("QT_QUICK_BACKEND")) qputenv("QT_QUICK_BACKEND", "software");
    QGuiApplication application(argc, argv);
    QStringList arguments = application.arguments();
    // The program starts itself with this argument for the first row. _Exit skips every
    // destructor, so the measured time ends with the picture and not with the cleaning up.
    if (arguments.contains("--first-picture")) {
        Screen screen;
        std::_Exit(0);
    }
    // The reference for the first row: a window of the same size without QML content, ended in the
    // same way.
    if (arguments.contains("--empty-window")) {
        QQuickWindow window;
        bool drawn = false;
        QObject::connect(&window, &QQuickWindow::frameSwapped, &window, [&] { drawn = true; });
        window.resize(500, 441);
        window.show();
        while (!drawn) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        std::_Exit(0);
    }

    Comparison bench("Chat");
    // The inner function copies the arguments and the option, since it runs after this call has
    // returned. execute waits for the child, which inherits the environment set above.
    auto start = [&](const char* what) { return [=] { QProcess::execute(arguments.first(), {what}); }; };
    bench.row("from the start of a program to its first picture, beside an empty window",
              start("--first-picture"), start("--empty-window"), {.atMost = 400ms}, 5);

    Screen screen;
    auto open = [&](int length) {
        // The messages are built once, when the function is made, so building them is not part of
        // the measured time.
        return [&screen, messages = conversation(length)] {
            screen.chat.setMessages(messages);
            screen.waitForPicture();
        };
    };
    // The two conversations alternate, so that each one is opened afresh.
    auto longOne = open(200), shortOne = open(2);
    bench.row("a conversation of 200 messages opens, beside one of 2", longOne, shortOne, {.atMost = 100ms},
              20);

    auto messages = conversation(20);
    // The empty draft is the answer that streams in: whileStreaming adds to this last message.
    messages.push_back({.role = ChatMessage::MessageRole::assistant, .content = "", .isDraft = true});
    screen.comeToRest();
    // Replaces the whole list and types before waiting, so one wait covers both the grown answer
    // and the new letter. The draft gets longer with each run.
    auto whileStreaming = [&] {
        messages.back().content += "Trời **quang**, ";
        screen.chat.setMessages(messages);
        screen.type("a");
    };
    bench.row(
        "a letter appears while an answer streams in, beside a quiet chat", whileStreaming,
        [&] { screen.type("b"); }, {.atMost = 16ms}, 100);
    return bench.exitCode();
}
