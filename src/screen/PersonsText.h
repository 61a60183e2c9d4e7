// The person's own texts in other apps. A model's mistake must not replace a document with one line, or run what nobody has
// read. What Orvane changed stays known over all requests: nobody but the model chose it, however long ago.
#pragma once

#include "request/RequestScope.h"
#include "screen/ScreenSnapshot.h"

namespace orvane::PersonsText {

// The paragraphs of a letter or the cells of a sheet, as far as they were shown.
struct Document {
    struct Part {
        // As the person left or wanted it, and as it stands now.
        QString theirs, now;
        QPointF place;
        bool isShown = true;
    };
    QString appId;
    bool isSheet = false;
    std::map<QString, Part> parts{};
};

// A part of each request. All requests share the texts.
struct Known {
    std::shared_ptr<std::map<QString, Document>> documents = std::make_shared<std::map<QString, Document>>();
    // By Orvane, the latest last.
    std::shared_ptr<std::vector<QString>> written = std::make_shared<std::vector<QString>>();
    // Until Orvane presses or types something, each change is the person's.
    bool hasActed = false;
};
// Call at the start of a request, for each look, and after Orvane has written a text.
void begin(const Known& known, const RequestScope& scope);
void noteSeen(const ScreenSnapshot& look, const RequestScope& scope);
void noteWritten(const QString& text, const RequestScope& scope);
// The person agreed to what became of their texts in the app.
void noteAgreed(const ScreenSnapshot& look, const RequestScope& scope);
// The text was written into the field as the person wanted it.
void noteWanted(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
                const RequestScope& scope);

// The person's text, if the new text is no other wording of it but takes much away. Empty in a message, which the person sees
// before it goes.
QString lost(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
             const RequestScope& scope);
// The texts that a Save in this window would lose for good; `all`: in all windows of the app.
std::vector<QString> lostBySave(const ScreenSnapshot& look, bool all, const RequestScope& scope);
// The texts in this window that Orvane has written.
std::vector<QString> written(const ScreenSnapshot& look, const RequestScope& scope);
// "This replaces the text that is there (41 characters): …", with so much of it.
QString replacing(const QString& theirs, int shown, const RequestScope& scope);

} // namespace orvane::PersonsText
