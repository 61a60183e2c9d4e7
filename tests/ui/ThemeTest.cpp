/*
 * Holds the icon names in the QML sources against OrvaneIcon, and the symbol of a row against the
 * drawing and colour that OrvaneGlyph picks for it.
 */
#include "ui/theme/OrvaneIcon.h"
#include "ui/theme/OrvaneVectorMark.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRegularExpression>

namespace orvane {
namespace {

// Every text in a view that is written like an icon's name ("mic.slash.fill") or stands where one is named.
TEST(OrvaneIcon, EveryIconThatAViewNamesExists) {
    // Takes the rest of the line up to a semicolon, since an expression may choose between names:
    // `icon: on ? "a.fill" : "b"` yields both.
    static const QRegularExpression named(R"re((?:icon\.name|icon|name): ([^\n;]*))re");
    // Texts with capitals, spaces or other signs are no icon names and are passed over.
    static const QRegularExpression text(R"re("([a-z0-9.]+)")re");
    QDirIterator views(UI_SOURCES, {"*.qml"}, QDir::Files, QDirIterator::Subdirectories);
    while (views.hasNext()) {
        QFile view(views.next());
        ASSERT_TRUE(view.open(QIODevice::ReadOnly));
        auto lines = named.globalMatch(view.readAll());
        while (lines.hasNext()) {
            auto names = text.globalMatch(lines.next().captured(1));
            while (names.hasNext()) {
                QString name = names.next().captured(1);
                EXPECT_TRUE(OrvaneIcon::exists(name)) << qPrintable(view.fileName() + ": " + name);
            }
        }
    }
}

TEST(OrvaneGlyph, ARowsIconChoosesTheDrawingAndItsColour) {
    const QColor fallback("#123456");
    struct Case {
        const char* symbol;
        OrvaneGlyph::Match expected;
    };
    // "lock.fill" and "lock.shield.fill" share a word but not a drawing. An unknown or empty
    // symbol gets the brand's drawing in the caller's colour.
    for (const Case& row :
         {Case{"lock.fill", {OrvaneGlyph::Privacy, OrvanePalette::cyan}},
          Case{"key.fill", {OrvaneGlyph::Keychain, OrvanePalette::gold}},
          Case{"lock.shield.fill", {OrvaneGlyph::Safety, OrvanePalette::emerald}},
          Case{"gearshape.2.fill", {OrvaneGlyph::Automation, OrvanePalette::indigo}},
          Case{"Globe", {OrvaneGlyph::Brand, fallback}}, Case{"", {OrvaneGlyph::Brand, fallback}}}) {
        EXPECT_EQ(OrvaneGlyph::matching(row.symbol, fallback), row.expected) << row.symbol;
    }
}

} // namespace
} // namespace orvane
