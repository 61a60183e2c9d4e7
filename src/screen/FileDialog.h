// Another app's dialog for picking a file. Gives it the file's whole path and never browses. Create this before pressing
// what opens the dialog. Main thread.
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
    // Whether the dialog is open, and would give a file away.
    Task<bool> asksForFile();
    Task<bool> opens(Duration limit);
    // Whether a new window cannot be read, such as the dialogs that Chromium draws itself.
    Task<bool> isUnreadable();
    // Returns why the file was not taken, for the model; nothing on success. Leaves no dialog open, except after a stop.
    Task<std::optional<QString>> choose(QString path);
    // Whether the field for the file's name takes no path: GNOME's file manager saves in the folder that it shows.
    Task<bool> takesOnlyNames();
    Task<bool> showFolder(QString folder);
    // Works after a stop too, and for a dialog that cannot be read. False if none was open.
    Task<bool> close();

    // Whether the window is a file dialog of any kind.
    static bool isFor(const ScreenSnapshot& dialog);
    // Whether the window is, or contains, a dialog that opens or saves a file.
    static bool isIn(const ScreenSnapshot& window);
    // Whether the window is one in which a file manager picks or saves files for other apps. It is no dialog.
    static bool isFileManagers(const ScreenSnapshot& window);
    // Whether it is a file or folder in the dialog. No tool presses those: only a written path can be checked.
    static bool isEntry(const ScreenSnapshot::Element& element, const ScreenSnapshot& window);
    // Whether the dialog saves a file, and so could replace one. The model works it like any other window.
    static bool isForSaving(std::span<const ScreenSnapshot::Element> dialog);
    // The button that takes the chosen file; nothing in a dialog that saves, sends or deletes.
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
    Task<bool> goTo(QString folder);
    Task<bool> showsFolderField();
    Task<bool> leavesFolderField();
    Task<bool> confirm(QString path);
    Task<bool> isChosenOrClosed();
    Task<bool> walk(QString path);
    Task<bool> open(QStringList folder, QString name);

    Services m_services;
    const App m_app;
    const RequestScope m_scope;
    // The windows from before the dialog.
    std::set<quint64> m_known;
    // The process that shows the dialog: the app, or a desktop service.
    int m_pid;
    std::optional<UINode> m_field, m_nameField;
    bool m_saves = false;
};

} // namespace orvane
