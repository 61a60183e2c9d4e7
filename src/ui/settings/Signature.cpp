/*
 * Reads, shows and edits the name and phone number that sign emails. Both live in the settings:
 * stored() takes a snapshot of them, draw() turns it into rows, and act() writes changes back.
 * Filling in from the contacts runs as a separate task, which reports a missing card through the
 * shared isUnknown flag.
 */
#include "ui/settings/Signature.h"

#include "letters/LetterRequest.h"

namespace orvane {

using Key = L10n::Key;

static constexpr auto nameSetting = LetterRequest::Sender::nameSetting,
                      phoneSetting = LetterRequest::Sender::phoneSetting;

Signature Signature::stored(const Services& services) {
    const auto& settings = services.settings;
    return {settings.text(nameSetting).value_or(""), settings.text(phoneSetting).value_or(""),
            services.isUnknown->get()};
}

Form::Section Signature::draw(const Words& words) const {
    Form::Section section{
        .header = words(Key::stSignature),
        .rows = {words.row(Key::stSignatureName, Form::Field{name, words(Key::stSignatureNamePlaceholder)}),
                 words.row(Key::stSignaturePhone, Form::Field{phone}),
                 words.buttons({words.button(Key::stSignatureFromContacts)})},
        .footer = words(Key::stSignatureFooter),
    };
    if (isUnknown) section.rows.push_back(words.note(words(Key::stSignatureUnknown)));
    return section;
}

// Services comes by value, so the waiting coroutine holds its own stop token and its own share of
// isUnknown.
static Task<> fillFromContacts(Signature::Services services) {
    auto& settings = services.settings;
    auto allowed = co_await services.permissions.request(SystemPermission::contacts);
    throwIfStopped(services.life);
    std::optional<ContactCard> card;
    if (allowed == Permissions::Status::granted) card = co_await services.people.me();
    throwIfStopped(services.life);
    // A refused permission leaves the card empty and so sets the flag too; a later success clears
    // it.
    services.isUnknown->set(!card);
    if (!card) co_return;
    // The card's name replaces a stored one, but its phone number only fills a gap: a number
    // already typed stays.
    if (!card->name.isEmpty()) settings.set(nameSetting, card->name);
    bool hasPhone = !settings.text(phoneSetting).value_or("").isEmpty();
    if (!hasPhone && !card->phones.empty()) settings.set(phoneSetting, card->phones.front());
}

bool Signature::act(const Act& act, const Services& services) {
    switch (act.key) {
    case Key::stSignatureName:
        services.settings.set(nameSetting, act.text());
        return true;
    case Key::stSignaturePhone:
        services.settings.set(phoneSetting, act.text());
        return true;
    case Key::stSignatureFromContacts:
        spawn(fillFromContacts(services), "Reading the person's own card");
        return true;
    default:
        return false;
    }
}

} // namespace orvane
