// The dialog in which another app lets the person pick a file. It is given the file's whole path and never browsed. Make it
// before pressing what opens the dialog. Main thread.
//
//     FileDialog dialog(services, app, scope);
//     press(attachButton);
//     if (co_await dialog.opens(4s)) problem = co_await dialog.choose("/home/lan/Documents/Report.pdf");
#pragma once

#include "screen/TextInserter.h"

namespace orvane {

class FileDialog {
public:
    struct Services {
        Platform computer;
        Clock& clock;
        ScreenSession& screen;
        TextInserter& inserter;
    };
    FileDialog(Services services, App app, RequestScope scope);

    Task<bool> isOpen();
    // It is open, and would give a file away.
    Task<bool> asksForFile();
    // Waits for it.
    Task<bool> opens(Duration limit);
    // A window has come of which nothing can be read, as the dialogs that Chromium shows itself.
    Task<bool> isUnreadable();
    // Why the file was not taken, for the model; nothing once it was. No dialog stays open after it, but after a stop.
    Task<std::optional<QString>> choose(QString path);
    // Also after a stop, and where the dialog tells nothing of itself. False where none was open.
    Task<bool> close();

    // Whether a dialog's window is one for files, whatever it asks for.
    static bool isFor(const ScreenSnapshot& dialog);
    // A window is one that takes or saves a file, or holds it.
    static bool isIn(const ScreenSnapshot& window);
    // One of its files and folders. They lead anywhere, so no tool presses them: a path that is written can be checked.
    static bool isEntry(const ScreenSnapshot::Element& element, const ScreenSnapshot& window);
    // It asks where to write: confirming it could replace a file. The model works it like any other window.
    static bool isForSaving(std::span<const ScreenSnapshot::Element> dialog);
    // What takes the chosen file; nothing in a dialog that saves, sends or deletes.
    static const ScreenSnapshot::Element* confirmButton(const ScreenSnapshot& dialog);

private:
    Task<SnapshotPointer> look(std::stop_token stop);
    Task<std::optional<quint64>> unreadWindow();
    Task<bool> closeUnread();
    std::vector<int> processes() const;
    bool press(QKeyCombination key, const RequestScope& scope);
    Task<bool> write(QString path);
    Task<std::optional<UINode>> pathField();
    Task<bool> showsPathField();
    Task<bool> paste(UINode field, QString path);
    Task<bool> holds(UINode field, QString path);
    Task<bool> closes(Duration limit);
    Task<bool> confirm(QString path);
    Task<bool> isChosenOrClosed();
    Task<bool> walk(QString path);
    Task<bool> open(QStringList folder, QString name);

    Services m_services;
    const App m_app;
    const RequestScope m_scope;
    // The windows from before.
    std::set<quint64> m_known;
    // Who shows the dialog: the app, or a service of the desktop.
    int m_pid;
    std::optional<UINode> m_field;
};

} // namespace orvane
