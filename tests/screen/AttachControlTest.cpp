/*
 * Checks which button attaches something to the message being written, and whether a picture has
 * appeared in a window since an earlier look. The tests put simulated elements into the app's
 * window, take a snapshot with look() and ask AttachControl about it. How the elements are grouped
 * matters as much as their labels, because the group tells which message a button belongs to.
 */
#include "screen/AttachControl.h"

#include "screen/ScreenBench.h"

namespace orvane {

using Wanted = AttachControl::Wanted;

class AttachControlTest : public ScreenBench {
protected:
    // The label of the button that belongs to what is being written.
    QString found(std::list<SimulatedElement> elements, Wanted wanted = Wanted::file) {
        app.window().elements = std::move(elements);
        auto now = look();
        // The snapshot is kept in a variable so that it outlives the pointer that find() returns.
        const auto* button = AttachControl::find(*now, scope->part<ScreenTask>(), wanted);
        // No button gives "", so an empty text in the table below means that none may be found.
        return button ? button->label() : "";
    }
    static SimulatedElement button(const QString& title) { return {.role = Role::button, .title = title}; }
    static SimulatedElement group(std::list<SimulatedElement> children, Role role = Role::group) {
        return {.role = role, .children = std::move(children)};
    }
    const SimulatedElement box{.role = Role::textArea, .title = "Message"};
};

TEST_F(AttachControlTest, IsTheOneOfTheMessageThatIsWritten) {
    struct Case {
        const char* what;
        std::list<SimulatedElement> window;
        QString file, picture;
    };
    // Two fields with a Send button of their own leave it open which message is meant, so even the
    // single Attach button is refused. "Upload" names no kind and therefore answers for files and
    // pictures alike.
    const Case cases[] = {
        {"one for files and one for pictures",
         {group({box, button("Add photo"), button("Đính kèm tệp"), button("Send")})},
         "Đính kèm tệp",
         "Add photo"},
        {"nothing that sends or deletes",
         {group({box, button("Send attachment"), button("Remove attachment"), button("Send")})},
         "",
         ""},
        {"the paperclip in a list is that of an old message",
         {group({group({button("Attachment")}, Role::row), group({box, button("Send")})})},
         "",
         ""},
        {"which of two messages is meant is not clear",
         {group({group({box, group({button("Send")})}),
                 group({{.role = Role::textArea, .title = "Reply"}, button("Attach"), button("Send")})})},
         "",
         ""},
        {"without a Send button it stands beside the field",
         {group({box, button("Upload")})},
         "Upload",
         "Upload"},
        {"no message", {button("Attach")}, "", ""},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(found(test.window), test.file) << test.what;
        EXPECT_EQ(found(test.window, Wanted::picture), test.picture) << test.what;
    }
}

TEST_F(AttachControlTest, ARedrawnWindowShowsNoNewPicture) {
    SimulatedElement picture{.role = Role::image, .frame = QRectF(120, 300, 40, 40)};
    app.window().elements = {group({box, picture, button("Send")})};
    auto before = look();
    app.redraw();
    EXPECT_FALSE(AttachControl::showsNewPicture(*look(), *before));
    picture.frame = QRectF(170, 300, 20, 20);
    // The first snapshot stays the measure to the end. At the same corner, 20 by 20 is passed over
    // and 40 by 40 counts as a picture.
    app.window().elements.push_back(picture);
    EXPECT_FALSE(AttachControl::showsNewPicture(*look(), *before)) << "an icon";
    picture.frame = QRectF(170, 300, 40, 40);
    app.window().elements.push_back(picture);
    EXPECT_TRUE(AttachControl::showsNewPicture(*look(), *before));
}

} // namespace orvane
