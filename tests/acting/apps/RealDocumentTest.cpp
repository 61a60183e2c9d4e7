// A letter in LibreOffice, which reports each paragraph as a text of its own.
#include "acting/apps/RealAppsTest.h"

namespace orvane {

// Opens a letter of three paragraphs in LibreOffice, marks the first and has the tools add text to
// the last, then turns the middle one into a list entry and fills it anew. After each change all
// three paragraphs are looked for by their whole text, so a marked sentence that was typed over or
// a lost list number would show.
TEST_F(RealAppsTest, WhatIsAddedToALetterTakesNothingAway) {
    if (!isInstalled("soffice")) GTEST_SKIP() << "It is not installed.";
    computer.accessibility.switchOn();
    QString names;
    for (const char* name : {"office", "text"})
        names += QString(" xmlns:%1=\"urn:oasis:names:tc:opendocument:xmlns:%1:1.0\"").arg(name);
    Files::write(folder.path("letter.fodt"),
                 ("<?xml version=\"1.0\"?><office:document" + names
                  + " office:version=\"1.3\" office:mimetype=\"application/vnd.oasis.opendocument.text\">"
                    "<office:body><office:text><text:p>Could you come this week?</text:p>"
                    "<text:p>Many thanks</text:p><text:p>Linh</text:p></office:text></office:body>"
                    "</office:document>")
                     .toUtf8());
    start("soffice", {"-env:UserInstallation=file://" + folder.path("office"), "--norestore", "--nologo",
                      folder.path("letter.fodt")});
    ask("Put my number behind my name");
    // Looks afresh at each call and compares the whole value, so "Linh" no longer matches once the
    // number stands behind it. The pointer holds only until the next look.
    auto paragraph = [&](const QString& text) -> const ScreenSnapshot::Element* {
        call("look_at_screen");
        const auto& shown = scope->part<ScreenTask>().shown;
        if (!shown) return nullptr;
        auto found = std::ranges::find(shown->elements, text, &ScreenSnapshot::Element::value);
        return found == shown->elements.end() ? nullptr : &*found;
    };
    ASSERT_TRUE(runUntil([&] { return paragraph("Linh"); }, 60s));
    // The person marks the first sentence.
    EXPECT_TRUE(computer.input.press(Qt::SHIFT | Qt::Key_End));
    const QString first = "Could you come this week?";
    // Typing would replace what is marked, so the test goes on only when the program itself
    // reports the selection.
    ASSERT_TRUE(runUntil([&] {
        const auto* one = paragraph(first);
        return one && one->selectedText == first;
    }));
    call("click", {{"element", paragraph("Linh")->index}});
    auto typed = call("type_text", {{"text", ", 0151 2200"}});
    EXPECT_TRUE(typed.succeeded()) << typed.output.toStdString();
    for (const auto& text : {first, QString("Many thanks"), QString("Linh, 0151 2200")})
        EXPECT_TRUE(paragraph(text)) << text.toStdString();

    // The number of a list's entry takes no change.
    call("click", {{"element", paragraph("Many thanks")->index}});
    const auto& shown = scope->part<ScreenTask>().shown->elements;
    auto list = std::ranges::find_if(shown, [](const auto& one) { return one.label() == "Ordered List"; });
    ASSERT_NE(list, shown.end());
    call("click", {{"element", list->index}});
    // The program reports the number as part of the paragraph's value. Filling in "Thank you" is
    // to give "1. Thank you", neither losing the number nor doubling it.
    ASSERT_TRUE(runUntil([&] { return paragraph("1. Many thanks"); }));
    call("fill", {{"element", paragraph("1. Many thanks")->index}, {"text", "Thank you"}});
    for (const auto& text : {first, QString("1. Thank you"), QString("Linh, 0151 2200")})
        EXPECT_TRUE(paragraph(text)) << text.toStdString();
}

} // namespace orvane
