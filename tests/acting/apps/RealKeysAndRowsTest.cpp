// What small GTK 3 programs do with keys and clicks, which they report in their own way.
#include "acting/apps/RealAppsTest.h"

#include <QDateTime>

namespace orvane {

// Checks that typed keys and clicked rows have the effect the tools report, in a calculator and in
// a file manager. Both tests wait with comes() for the first window before they act, and click()
// takes its element from the last look. The second follows a list through three states: unsorted,
// sorted with stale rows, and reloaded.
class RealKeysAndRowsTest : public RealAppsTest {
protected:
    RealKeysAndRowsTest() { computer.accessibility.switchOn(); }
    ToolResult click(const QString& label) {
        const auto* element = find(label);
        return element ? call("click", {{"element", element->index}})
                       : ToolResult::failed("There is no " + label);
    }
};

TEST_F(RealKeysAndRowsTest, ACalculatorGetsWhatIsTyped) {
    if (!isInstalled("galculator")) GTEST_SKIP() << "It is not installed.";
    start("galculator", {});
    ask("Work out 12+30");
    ASSERT_TRUE(comes("File")) << seen.toStdString();
    auto typed = call("type_text", {{"text", "12+30="}});
    EXPECT_TRUE(typed.succeeded()) << typed.output.toStdString();
    EXPECT_TRUE(comes("42", Role::staticText)) << seen.toStdString();
}

// The list keeps telling its rows in their old order.
TEST_F(RealKeysAndRowsTest, AFileInASortedListIsChosenOrTheClickHasFailed) {
    if (!isInstalled("thunar")) GTEST_SKIP() << "It is not installed.";
    // 1.txt is one day old and the newest, 3.txt is three days old and the oldest.
    for (int days : {1, 2, 3}) {
        auto path = folder.path(QString("files/%1.txt").arg(days));
        Files::write(path, "");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Qt sets the time only on a file that is open.
        file.setFileTime(QDateTime::currentDateTime().addDays(-days), QFile::FileModificationTime);
    }
    start("thunar", {folder.path("files")});
    ask("Choose the newest file");
    ASSERT_TRUE(comes("View")) << seen.toStdString();
    click("View");
    click("List View");
    ASSERT_TRUE(comes("1.txt")) << seen.toStdString();
    auto clicked = click("Date Modified");
    EXPECT_TRUE(clicked.output.contains("rows in their old order")) << clicked.output.toStdString();
    // Sorting has put the oldest file first, but the list still tells 1.txt in that place. The
    // click aimed at 1.txt therefore lands on 3.txt, and the result has to say so.
    clicked = click("1.txt");
    EXPECT_TRUE(clicked.output.contains("The click chose \"3.txt\"")) << clicked.output.toStdString();
    click("View");
    EXPECT_TRUE(click("Reload").succeeded());
    clicked = click("1.txt");
    EXPECT_TRUE(clicked.succeeded()) << clicked.output.toStdString();
}

} // namespace orvane
