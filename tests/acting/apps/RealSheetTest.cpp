// A sheet of LibreOffice, which tells of itself in its own way.
#include "acting/apps/RealAppsTest.h"

namespace orvane {

// Each test starts with a sheet of three rows: A1 "Name", B1 "Mark", A2 "Ada", B2 "B", A3 "Bo", B3
// "A". Cells are found by a label made of address and content, such as "B2 B".
class RealSheetTest : public RealAppsTest {
protected:
    void SetUp() override {
        if (!isInstalled("soffice")) GTEST_SKIP() << "It is not installed.";
        computer.accessibility.switchOn();
        auto row = [](const QString& one, const QString& other) {
            auto cell = [](const QString& text) {
                return "<table:table-cell office:value-type=\"string\"><text:p>" + text
                       + "</text:p></table:table-cell>";
            };
            return "<table:table-row>" + cell(one) + cell(other) + "</table:table-row>";
        };
        QString names;
        // arg() replaces both places of %1, so "table" gives
        // xmlns:table="urn:oasis:names:tc:opendocument:xmlns:table:1.0".
        for (const char* name : {"office", "table", "text"})
            names += QString(" xmlns:%1=\"urn:oasis:names:tc:opendocument:xmlns:%1:1.0\"").arg(name);
        Files::write(
            folder.path("marks.fods"),
            ("<?xml version=\"1.0\"?><office:document" + names
             + " office:version=\"1.3\" office:mimetype=\"application/vnd.oasis.opendocument.spreadsheet\">"
               "<office:body><office:spreadsheet><table:table table:name=\"Marks\">"
             + row("Name", "Mark") + row("Ada", "B") + row("Bo", "A")
             + "</table:table></office:spreadsheet></office:body></office:document>")
                .toUtf8());
        // A user installation in the test's folder keeps it apart from the settings of whoever
        // runs the tests, and from an office that is already open.
        start("soffice", {"-env:UserInstallation=file://" + folder.path("office"), "--norestore", "--nologo",
                          folder.path("marks.fods")});
        ask("Put the marks right");
        ASSERT_TRUE(comes("B2 B")) << seen.toStdString();
    }
    // The box above the sheet that shows which cells are chosen.
    const ScreenSnapshot::Element* box(const QString& cells) {
        const ScreenSnapshot::Element* found = nullptr;
        // Each round takes a new look, since the box changes only after the program has handled
        // the choice. The result points into the elements of the last look, so use it before
        // looking again. It is null if the time runs out.
        runUntil([&] {
            call("look_at_screen");
            for (const auto& one : scope->part<ScreenTask>().shown->elements) {
                if (one.role == Role::textField && one.value == cells) found = &one;
            }
            return found != nullptr;
        });
        return found;
    }
    // A missing label gives a sentence instead of a result, so the caller's check on the output
    // fails without a null pointer being followed.
    QString click(const QString& label) {
        const auto* element = find(label);
        return element ? call("click", {{"element", element->index}}).output : "There is no " + label;
    }
};

TEST_F(RealSheetTest, ItsCellsAndMenusAreWithinReach) {
    EXPECT_TRUE(click("A3").startsWith("Clicked"));
    const auto* cells = box("A3");
    ASSERT_TRUE(cells) << "the first click after it has opened goes there too";
    // A range typed into this box and confirmed with return selects its cells, so the menu command
    // below changes A2 and A3 together.
    auto filled = call("fill", {{"element", cells->index}, {"text", "A2:A3"}});
    EXPECT_TRUE(filled.succeeded()) << filled.output.toStdString();
    auto pressed = call("press_key", {{"key", "return"}});
    EXPECT_TRUE(pressed.succeeded()) << qPrintable(pressed.output);
    // The answer to a click on a menu lists what has opened, which is how the next entry is known
    // to be there.
    EXPECT_TRUE(click("Format").contains("\"Text\""));
    EXPECT_TRUE(click("Text").contains("\"UPPERCASE\""));
    EXPECT_TRUE(click("UPPERCASE").startsWith("Clicked"));
    EXPECT_TRUE(comes("A2 ADA") && comes("A3 BO")) << seen.toStdString();
}

TEST_F(RealSheetTest, ATextForOneCellSparesTheChosenOnes) {
    const auto* cells = box("A1");
    ASSERT_TRUE(cells);
    call("fill", {{"element", cells->index}, {"text", "A1:A2"}});
    call("press_key", {{"key", "return"}});
    // The range must really be chosen before B2 is filled. Otherwise the test would not show that
    // the text stays out of the selection.
    ASSERT_TRUE(box("A1:A2"));
    const auto* mark = find("B2 B");
    ASSERT_TRUE(mark);
    call("fill", {{"element", mark->index}, {"text", "C"}});
    // B2 turns from "B" to "C", while A1, one of the selected cells, keeps its "Name".
    EXPECT_TRUE(comes("B2 C") && comes("A1 Name")) << seen.toStdString();
}

} // namespace orvane
