// The person's own texts in other apps. A model's mistake must not replace a document with one line, or run what nobody has
// read. What Orvane changed stays known over all requests: nobody but the model chose it, however long ago.
#pragma once

#include "request/RequestScope.h"
#include "screen/ScreenSnapshot.h"

namespace orvane::PersonsText {

// A part of each request. All requests share the texts.
struct Known {
    struct Text {
        UINode field;
        QString appId;
        // As the person left it, and as it stands now.
        QString theirs, now;
        // Orvane has written into it.
        bool isWritten = false;
    };
    std::shared_ptr<std::vector<Text>> texts = std::make_shared<std::vector<Text>>();
    // What a Save would keep: the paragraphs of a letter, the cells of a sheet.
    struct Document {
        struct Part {
            QString text;
            QPointF place;
            bool isShown = true;
        };
        QString appId;
        bool isSheet = false;
        std::map<QString, Part> parts{};
        QString theirs{}, now{};
    };
    std::shared_ptr<std::map<QString, Document>> documents = std::make_shared<std::map<QString, Document>>();
    // Until Orvane presses or types something, each change is the person's.
    bool hasActed = false;
};
// Call at the start of a request, for each look, and after Orvane has written into a field.
void begin(const Known& known, const RequestScope& scope);
void noteSeen(const ScreenSnapshot& look, const RequestScope& scope);
void noteWritten(const UINode& field, const QString& text, const RequestScope& scope);
// The person agreed to what became of their texts in the app.
void noteAgreed(const ScreenSnapshot& look, const RequestScope& scope);

// The person's text, if the new text would remove much of it. Empty in a message, which the person sees before it goes.
QString lost(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
             const RequestScope& scope);
// "This replaces the text that is there (41 characters): …", with so much of it.
QString replacing(const QString& theirs, int shown, const RequestScope& scope);
// What the person must read before the control is pressed: the text that "Save" would lose for good or "Run" would start, or
// that nobody asked for the change. Empty if they need not be asked.
QString atStake(const ScreenSnapshot::Element& control, const ScreenSnapshot& look,
                const RequestScope& scope);
// Said once, if a press may change something on a page although the person only asked a question.
std::optional<QString> doubt(const ScreenSnapshot::Element& control, const ScreenSnapshot& look,
                             const RequestScope& scope);

} // namespace orvane::PersonsText
