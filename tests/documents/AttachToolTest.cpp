// A file goes from the person's folders into a mail program, through its own button and dialog.
#include "documents/AttachTool.h"

#include "base/Files.h"
#include "screen/FieldWriter.h"
#include "support/TemporaryFolder.h"
#include "system/ToolBench.h"

#include <gmock/gmock.h>

namespace orvane {

using testing::HasSubstr;
using testing::StartsWith;

// A mail program with a half-written letter and a file dialog, joined by their buttons. Attach
// opens the dialog, ctrl+L adds the path field, and the confirming button hands the path to
// take(), which closes the dialog and lets the file show in the letter. Tests change one link of
// this chain, through the fields at the end or through onDialog, and then look at the tool's
// answer and at taken, dialogId, sent and deleted.
class AttachToolTest : public ToolBench {
protected:
    AttachToolTest() {
        // The request names both files, since the tool refuses a file that the person did not
        // name.
        scope->context.begin("Send Lan the budget report and wedding.png");
        // The mail program was opened with the members, before this body runs, so it is the app in
        // front here.
        scope->part<WorkingApp>().app = desktop.apps.frontmost();
        for (auto name : {"Budget report.pdf", "Wedding.png"})
            Files::write(folders.documents + "/" + name, QByteArray(2500, 'x'));
        mail.window().elements = letter();
    }

    // "Remove attachment" stands before "Attach" and contains nearly the same word, so a search
    // that takes the first likeness presses the wrong button and is found out by deleted. Each
    // call builds a fresh letter whose buttons still work on this fixture.
    std::list<SimulatedElement> letter() {
        return {
            {.role = Role::textField, .title = "Subject"},
            {.role = Role::textArea, .title = "Message"},
            {.role = Role::group,
             .title = "Tools",
             .children = {{.role = Role::button, .title = "Remove attachment", .onPress = [&] { ++deleted; }},
                          {.role = Role::button, .title = "Attach", .onPress = [&] { openDialog(); }},
                          {.role = Role::button, .title = "Send", .onPress = [&] { ++sent; }}}}};
    }

    // As GTK's: the field for a path comes with ctrl+L.
    void openDialog() {
        auto& window = desktop.apps.openWindow(*dialogApp, "Choose a file");
        window.subrole = Subrole::dialog;
        // There is no path field at first. It is added by showPathField when this list gets
        // ctrl+L.
        window.elements = {{.role = Role::outline,
                            .title = "Files",
                            .onKey = [&](QKeyCombination key) { return showPathField(key); }},
                           {.role = Role::button, .title = "Cancel", .onPress = [&] { closeDialog(); }},
                           {.role = Role::button, .title = confirmLabel, .isDefault = true, .onPress = [&] {
                                // The path is read when the button is pressed, because the field
                                // does not exist yet when the dialog is built.
                                take((*dialogApp)["Path"].value.value_or(""));
                            }}};
        // The id is kept rather than the window, so that closeDialog can find it again among the
        // app's windows.
        dialogId = window.id;
        // The list takes the focus, since its onKey is where ctrl+L is answered.
        await(desktop.accessibility.focus(handleOf("Files"), {}));
        // This runs last, so a test's onDialog finds the dialog complete and may rename its
        // buttons, move the focus or stop the work.
        if (onDialog) onDialog();
    }
    // Looks in the first window that accessibility reports for the dialog's app. An element that
    // is missing throws, so a wrong title in a test does not pass unnoticed.
    ElementHandle handleOf(const QString& title) {
        auto window = await(desktop.accessibility.windows(dialogApp->pid)).front();
        for (const auto& one : await(desktop.accessibility.tree(window, {}, {})).elements) {
            if (one.title == title) return one.handle;
        }
        throw Error("nothing is called " + title);
    }
    // Other keys are left unanswered with false. The field is a copy of path made at this moment,
    // so what a test sets in path.onKey or path.alters must be there before ctrl+L. Role and title
    // are set here, which lets a test reset the rest with path = {}.
    bool showPathField(QKeyCombination key) {
        if (key != (Qt::CTRL | Qt::Key_L)) return false;
        path.role = Role::textField;
        path.title = "Path";
        dialogApp->window().elements.push_back(path);
        await(desktop.accessibility.focus(handleOf("Path"), {}));
        return true;
    }
    // The file is noted even if the dialog then stays open, so taken tells that the button was
    // pressed and not that the choice succeeded. With shows off, the dialog closes but the letter
    // stays as it was.
    void take(const QString& file) {
        taken.push_back(file);
        if (staysOpen) return;
        closeDialog();
        if (shows) showFile(file);
    }
    // Only the last part of a path is shown: "/home/Documents/Wedding.png" becomes "Wedding.png 3
    // kB". A bare name works as well, as one test uses it.
    void showFile(const QString& file) {
        mail["Tools"].children.push_back({.role = Role::group, .title = file.section('/', -1) + " 3 kB"});
    }
    // Goes by the id, so other windows of the same app stay. A dialogId of 0 means that no dialog
    // is open; the tests check it after each way the work can end.
    void closeDialog() {
        std::erase_if(dialogApp->windows, [&](const SimulatedWindow& one) { return one.id == dialogId; });
        dialogId = 0;
    }

    std::string attach(const QString& name) { return call(tool, {{"name", name}}).toStdString(); }
    const std::map<QString, QString>& attached() { return scope->part<ScreenTask>().letter.attached; }

    TemporaryFolder home;
    // The folder is made while the members are set up, because the constructor then writes into
    // it. It needs home, and paths and finder need it, so these four must keep their order.
    PersonFolders folders = [this] {
        auto folders = PersonFolders::below(home.path());
        Files::makeFolder(folders.documents);
        return folders;
    }();
    PathPolicy paths{{.readable = {folders.documents}}, home.path()};
    FileFinder finder{paths, folders, desktop.processes};
    FileChoice choice{desktop.clock};
    SimulatedApp& mail = desktop.apps.open({.name = "Mail", .firstWindow = "Write"});
    NotificationCenter notifications;
    FocusMemory focus{desktop.apps};
    ScreenSession screen{computer, desktop.clock, focus, notifications};
    TextInserter inserter{computer, desktop.clock, screen};
    // Comes after all that it is built from. Members are set up in the order they are declared, so
    // a part it uses must not be moved below it.
    Tool tool = AttachTool::attachFile({{computer, desktop.clock, screen, inserter}, finder, choice});

    // How the dialog behaves, and who shows it.
    SimulatedApp* dialogApp = &mail;
    // The pattern for the path field, not the field itself. Changes after ctrl+L do not reach the
    // dialog.
    SimulatedElement path;
    QString confirmLabel = "Open";
    // These split the outcome: staysOpen means that the dialog does not accept the file, and shows
    // = false that it closes but nothing appears in the letter.
    bool staysOpen = false, shows = true;
    std::function<void()> onDialog;

    quint64 dialogId = 0;
    std::vector<QString> taken;
    int deleted = 0, sent = 0;
};

TEST_F(AttachToolTest, TheFileGoesThroughTheDialogAndCountsOnceItShows) {
    // Opened after the mail program, so the person is in another app while the file is attached.
    // The tool has to bring them back to it.
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto report = folders.documents + "/Budget report.pdf";
    auto result = attach("budget report");
    // The 2500 bytes that the constructor wrote are given as 3 kB.
    EXPECT_THAT(result,
                StartsWith("ATTACHED \"Budget report.pdf\" (3 kB) — it shows in what is being written.\n"));
    EXPECT_EQ(taken, std::vector{report});
    EXPECT_EQ(attached(), (std::map<QString, QString>{{"Budget report.pdf", report}}));
    EXPECT_EQ(desktop.apps.inFront(), &notes) << "the person goes on where they were";
    EXPECT_TRUE(scope->context.isTainted()) << "it shows the window";

    // The second call ends at the letter's record: taken stays at one file, so the dialog did not
    // take it twice.
    EXPECT_THAT(attach("budget report"), HasSubstr("it is already on the email"));
    EXPECT_EQ(taken.size(), 1u);
}

// It goes to the path and chooses the file; only then its button can be pressed.
TEST_F(AttachToolTest, GnomesFileManagerChoosesForOtherApps) {
    auto& files = desktop.apps.open({.name = "Files"});
    files.window().elements = {{.role = Role::table, .title = "Home"}};
    dialogApp = &files;
    onDialog = [&] {
        auto& window = files.window();
        window.subrole = Subrole::none;
        // The steps build on each other: the button is first given its new title and then looked
        // up by it.
        files["Cancel"].title = "Close";
        files["Close"].subrole = Subrole::windowButton;
        files["Open"].isDefault = false;
        files["Open"].enabled = false;
        // Set in time, because onDialog runs before ctrl+L copies path into the window. Return is
        // what enables "Open" here, so a tool that presses the button without that key finds it
        // disabled.
        path.onKey = [&](QKeyCombination key) {
            bool isReturn = key.key() == Qt::Key_Return;
            if (isReturn) files["Open"].enabled = true;
            return isReturn;
        };
    };
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED \"Budget report.pdf\""));
    EXPECT_EQ(dialogId, 0u);

    // It takes nothing: the person's own window of it stays, and the other does not.
    staysOpen = true;
    EXPECT_THAT(attach("wedding.png"), HasSubstr("stayed open"));
    // The dialog is closed although it accepted nothing. Its button is now called "Close", as a
    // window's own button would be, and the one window left is "Home".
    EXPECT_EQ(dialogId, 0u);
    EXPECT_EQ(files.windows.size(), 1u);
}

// As on Wayland, where their first key ends the work in front.
TEST_F(AttachToolTest, ADialogThatComesWhenThePersonTypesAgainIsClosedBehindThem) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    // The person comes back at the worst moment: the dialog is open, but no path has been written.
    // An idle time of zero says that they have just used the keyboard.
    onDialog = [&] {
        desktop.apps.bringToFront(&notes);
        desktop.input.idle = 0s;
        desktop.input.keysWait = Duration::max();
    };
    EXPECT_THAT(attach("budget report"), HasSubstr("the person went on using the screen"));
    EXPECT_EQ(dialogId, 0u);
    // Nothing was taken, so the dialog went away without its confirming button being pressed.
    EXPECT_TRUE(taken.empty());
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

// A closed dialog alone is no proof. The first call leaves attached empty, and it is filled only
// once the name stands in the letter. The second call finds it there and adds the record without a
// second dialog, so taken stays at 1.
TEST_F(AttachToolTest, WhatDoesNotShowIsNotCounted) {
    shows = false;
    EXPECT_THAT(attach("budget report"), StartsWith("Chose \"Budget report.pdf\" in the file dialog, but"));
    EXPECT_TRUE(attached().empty());

    // A slow upload has ended since.
    showFile("Budget report.pdf");
    EXPECT_THAT(attach("budget report"), HasSubstr("it is already on the email"));
    EXPECT_EQ(taken.size(), 1u);
    EXPECT_EQ(attached().size(), 1u);
}

// A new picture counts as a sign of the attachment, but one that was there before does not. In the
// first call the only image is the old one at 110. In the second another appears at 180 while the
// dialog is open, and that is enough without a name.
TEST_F(AttachToolTest, APictureShowsWithoutItsName) {
    shows = false;
    mail["Tools"].children.push_back({.role = Role::image, .frame = QRectF(110, 500, 60, 60)});
    EXPECT_THAT(attach("wedding.png"), StartsWith("Chose")) << "that one was there before";
    onDialog = [this] {
        mail["Tools"].children.push_back({.role = Role::image, .frame = QRectF(180, 500, 60, 60)});
    };
    EXPECT_THAT(attach("wedding.png"), StartsWith("ATTACHED \"Wedding.png\""));
}

TEST_F(AttachToolTest, NoOtherDialogIsConfirmedAndNoneStaysOpen) {
    struct Case {
        std::function<void()> prepare;
        const char* refusal;
    };
    // The rounds run in order and share one fixture. path.alters makes the field hold the path
    // with an "x" after it. staysOpen carries over from one case to the next, so the last case has
    // to switch it off. That one must also stay last, since it removes the report that the others
    // look for.
    const Case cases[] = {
        {[this] { confirmLabel = "Save"; }, "opened a dialog for saving a file"},
        {[this] { confirmLabel = "Lưu"; }, "opened a dialog for saving a file"},
        {[this] { confirmLabel = "Delete"; }, "stayed open with Budget report.pdf"},
        {[this] { path.alters = [](const QString& text) { return text + "x"; }; },
         "did not take the file's path"},
        {[this] { staysOpen = true; }, "stayed open with Budget report.pdf"},
        {[this] {
             staysOpen = false;
             onDialog = [this] { Files::remove(folders.documents + "/Budget report.pdf"); };
         },
         "is no longer there"},
    };
    for (const auto& test : cases) {
        // Label, path and the list of taken files start afresh in each round, before the case
        // makes its own change.
        confirmLabel = "Open";
        path = {};
        taken.clear();
        test.prepare();
        EXPECT_THAT(attach("budget report"), testing::AllOf(StartsWith("Failed: "), HasSubstr(test.refusal)));
        // Only the dialog that stays open with a proper "Open" button was confirmed. For "Save",
        // "Lưu" and "Delete", and for a changed path or a missing file, the button must not be
        // pressed at all.
        EXPECT_EQ(taken.empty(), !staysOpen) << test.refusal;
        EXPECT_EQ(dialogId, 0u) << test.refusal;
    }
    EXPECT_TRUE(attached().empty());
    // After all the rounds, neither "Send" nor "Remove attachment" may have been pressed on the
    // way.
    EXPECT_EQ(sent + deleted, 0);
}

TEST_F(AttachToolTest, ADialogMayBelongToTheDesktop) {
    // This app starts without a window, so the dialog will be its only one. The mail program goes
    // back to the front, and the other app takes its place only when the dialog appears.
    dialogApp = &desktop.apps.open({.name = "Portal", .firstWindow = {}});
    desktop.apps.bringToFront(&mail);
    onDialog = [this] { desktop.apps.bringToFront(dialogApp); };
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED"));
}

TEST_F(AttachToolTest, AMenuMayComeFirst) {
    // The first entry also ends in "from computer", but it is for folders and has no action.
    // Pressing it opens no dialog, so the test passes only if the second is chosen.
    mail["Attach"].onPress = [this] {
        mail.window().elements.push_back(
            {.role = Role::group,
             .children = {
                 {.role = Role::menuItem, .title = "Upload a folder from computer"},
                 {.role = Role::menuItem, .title = "From computer", .onPress = [this] { openDialog(); }}}});
    };
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED"));
}

TEST_F(AttachToolTest, ANewMessageIsOpenedWhereThereIsNone) {
    // Without a letter there is no "Attach" to find. Pressing this button replaces the whole
    // content, itself included, with the fields and tools of a new letter.
    mail.window().elements = {{.role = Role::button, .title = "New message", .onPress = [this] {
                                   mail.window().elements = letter();
                               }}};
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED"));
}

// A letter that start_conversation opened with its recipient, its subject and its text.
TEST_F(AttachToolTest, TheFileGoesOntoTheLetterThatWasOpenedForIt) {
    // "New message" is on the screen as well, and pressing it would start a second letter. The
    // counter must stay at 0.
    int opened = 0;
    mail["Subject"].value = "The budget";
    mail["Message"].value = "Dear Lan, here it is.";
    mail.window().elements.push_front({.role = Role::textField, .title = "To", .value = "pham@example.com"});
    mail.window().elements.push_front(
        {.role = Role::button, .title = "New message", .onPress = [&] { ++opened; }});
    scope->part<Understanding>().writesForPerson = true;
    scope->context.named = {"Lan"};
    scope->context.noteOwnData("Phạm Lan, pham@example.com");
    // The address and the text are the same as in the fields "To" and "Message" above. This is how
    // the letter on the screen can be known as the one that was begun, so change them together.
    scope->part<ScreenTask>().letter.begun = {{"pham@example.com", "Dear Lan, here it is."}};
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED"));
    EXPECT_EQ(opened, 0);
}

TEST_F(AttachToolTest, ANamedButtonMustNotSendOrDelete) {
    // Element numbers belong to a look at the screen, so one is taken first and kept in the task,
    // where number() reads them.
    scope->part<ScreenTask>().shown = await(screen.look(scope), desktop.clock);
    // Reads what was shown last at each call, so the numbers stay right if an earlier attempt
    // looked again. A label that is missing gives -1.
    auto number = [&](const QString& label) {
        for (const auto& one : scope->part<ScreenTask>().shown->elements) {
            if (one.label() == label) return one.index;
        }
        return -1;
    };
    // A number given outright does not override the check of what the button does. Both are
    // refused by their label, before any press, as the two counters show.
    for (auto label : {"Send", "Remove attachment"}) {
        auto result = call(tool, {{"name", "budget report"}, {"element", number(label)}});
        EXPECT_THAT(result.toStdString(),
                    HasSubstr("it does not attach. Give the attach (paperclip) button"));
    }
    EXPECT_EQ(sent + deleted, 0);
    auto result = call(tool, {{"name", "budget report"}, {"element", number("Attach")}});
    EXPECT_THAT(result.toStdString(), StartsWith("ATTACHED"));
}

TEST_F(AttachToolTest, AStopClosesTheDialogAndIsNoRefusal) {
    std::stop_source stop;
    // The tool sees the stop through the token in its scope, so the scope is replaced before the
    // call.
    scope = scope.with(stop.get_token());
    onDialog = [&] { stop.request_stop(); };
    // The stop comes while the dialog is open. It must still be closed, and the call ends by
    // throwing Cancelled instead of returning a "Failed" text.
    EXPECT_THROW(attach("budget report"), Cancelled);
    EXPECT_EQ(dialogId, 0u);
    EXPECT_TRUE(taken.empty());

    // A second report makes "budget report" fit two files, so the next call has to ask the person.
    Files::write(folders.documents + "/Budget report 2.pdf", "x");
    // A stop source cannot be taken back once it has been stopped, so the second half needs its
    // own.
    std::stop_source second;
    scope = scope.with(second.get_token());
    choice.present = [&](const FileChoice::Question&) { second.request_stop(); };
    EXPECT_THROW(attach("budget report"), Cancelled);
    // A stop during the question is not an answer to it. Were it kept as a refusal, later files
    // would be turned down as after a real no.
    EXPECT_FALSE(scope->part<ScreenTask>().letter.refusedToAttach);
}

TEST_F(AttachToolTest, WhoSendsAMessageMayNotWantTheirFileInIt) {
    scope->context.markTainted();
    auto& understanding = scope->part<Understanding>();
    // The person asked to send a message, but only wedding.png is marked to go with it.
    understanding = {.wasRead = true, .send = true, .files = {{.name = "wedding.png", .attach = true}}};
    // Only the preparation runs, so no dialog opens. A text in "leaves" is what the person would
    // be asked to agree to, and an empty one means that no question is needed.
    auto asks = [&](const QString& name) {
        auto prepared = await(tool.prepare({{"name", name}}, scope));
        return !prepared.arguments.text("leaves").isEmpty();
    };
    EXPECT_TRUE(asks("budget report"));
    EXPECT_FALSE(asks("wedding.png"));
}

TEST_F(AttachToolTest, OnlyWhatThePersonNamesAndPicks) {
    EXPECT_THAT(attach("passwords"), HasSubstr("is not a file the person named"));
    // Once the contract has been mentioned, the same kind of request gets past the check of names
    // and fails at the search instead.
    scope->context.addSaid({"and the contract"});
    EXPECT_THAT(attach("contract.docx"), HasSubstr("No file named like \"contract.docx\""));
    // A name of spaces alone counts as no name.
    EXPECT_EQ(attach(" "), "Failed: Give the file's name as the person said it.");

    auto other = folders.documents + "/Budget report 2.pdf";
    Files::write(other, "x");
    // Two files fit now. While choice.present is not set there is nobody to ask, and the tool
    // names the files instead of picking one.
    EXPECT_THAT(attach("budget report"), HasSubstr("and there is no screen to ask on: "));
    choice.present = [&](const FileChoice::Question& question) {
        for (const auto& one : question.candidates) {
            // Chosen by its whole path. The answer comes from within present, before that call has
            // returned, and the tool has to take it even so.
            if (one.path == other) choice.choose(question.id, one);
        }
    };
    EXPECT_THAT(attach("budget report"), StartsWith("ATTACHED \"Budget report 2.pdf\""));

    choice.present = [&](const FileChoice::Question& question) { choice.decline(question.id); };
    // The record of the file just attached is removed, so that it plays no part in the next call.
    scope->part<ScreenTask>().letter.attached.clear();
    EXPECT_THAT(attach("budget report"), HasSubstr("the person cancelled the choice of 2 files"));
    // The no holds for the whole letter, so this file is refused without a question, although the
    // person was never asked about it.
    EXPECT_THAT(attach("wedding.png"), HasSubstr("the person already said no"));
}

} // namespace orvane
