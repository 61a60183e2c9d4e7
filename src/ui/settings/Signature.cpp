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

static Task<> fillFromContacts(OrvaneCore& core) {
    auto coreLife = core.life();
    auto allowed = co_await core.computer.permissions.request(SystemPermission::contacts);
    if (allowed != Permissions::Status::granted || coreLife.stop_requested()) co_return;
    auto card = co_await core.kernel->people().me();
    if (!card || coreLife.stop_requested()) co_return;
    if (!card->name.isEmpty()) core.settings.set(nameSetting, card->name);
    bool hasPhone = !Signature::stored(core.settings).phone.isEmpty();
    if (!hasPhone && !card->phones.empty()) core.settings.set(phoneSetting, card->phones.front());
}

bool Signature::act(const Act& act, OrvaneCore& core) {
    switch (act.key) {
    case Key::stSignatureName:
        core.settings.set(nameSetting, act.text());
        return true;
    case Key::stSignaturePhone:
        core.settings.set(phoneSetting, act.text());
        return true;
    case Key::stSignatureFromContacts:
        spawn(fillFromContacts(core), "Reading the person's own card");
        return true;
    default:
        return false;
    }
}

} // namespace orvane
