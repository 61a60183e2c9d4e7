#include "ui/settings/Signature.h"

#include "letters/LetterRequest.h"

namespace orvane {

using Key = L10n::Key;

static constexpr auto nameSetting = LetterRequest::Sender::nameSetting,
                      phoneSetting = LetterRequest::Sender::phoneSetting;

Signature Signature::stored(const Settings& settings) {
    return {settings.text(nameSetting).value_or(""), settings.text(phoneSetting).value_or("")};
}

Form::Section Signature::draw(const Words& words) const {
    return {
        .header = words(Key::stSignature),
        .rows = {words.row(Key::stSignatureName, Form::Field{name, words(Key::stSignatureNamePlaceholder)}),
                 words.row(Key::stSignaturePhone, Form::Field{phone}),
                 words.buttons({words.button(Key::stSignatureFromContacts)})},
        .footer = words(Key::stSignatureFooter),
    };
}

static Task<> fillFromContacts(Signature::Services services) {
    auto& settings = services.settings;
    auto allowed = co_await services.permissions.request(SystemPermission::contacts);
    if (allowed != Permissions::Status::granted || services.life.stop_requested()) co_return;
    auto card = co_await services.people.me();
    if (!card || services.life.stop_requested()) co_return;
    if (!card->name.isEmpty()) settings.set(nameSetting, card->name);
    bool hasPhone = !Signature::stored(settings).phone.isEmpty();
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
