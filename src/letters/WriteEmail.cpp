// "write_email": gathers the facts for a letter, writes and checks it, and puts it into the open e-mail.

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "letters/LeftOpen.h"
#include "letters/LetterBrief.h"
#include "letters/LetterState.h"
#include "letters/Letters.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"

#include <algorithm>

namespace orvane {

using LetterTools::Brief;

// ---- What it is written from

static AppLanguage languageOf(const Understanding& understanding, const QString& words,
                              const std::optional<QString>& given, AppLanguage usual) {
    // The request's understanding outranks all else. Any code but "vi" gives English here; `brief`
    // then adds the code itself, so "fr" means English instructions and a French letter.
    if (!understanding.language.isEmpty())
        return understanding.language == "vi" ? AppLanguage::vi : AppLanguage::en;
    if (auto stated = LetterTools::statedLanguage(words)) return *stated;
    // The look of the person's words outranks the model's argument: Vietnamese words with "en"
    // given still yield Vietnamese. Only a language that the person states, checked above,
    // overrides the look.
    if (LetterTools::looksVietnamese(words) || given == "vi") return AppLanguage::vi;
    return given == "en" ? AppLanguage::en : usual;
}

// The order of steps matters: the attached files are read before the sender's name is sought in
// the documents, and that name comes last because it replaces the others.
Task<Brief> Letters::brief(JsonObject arguments, QString about, RequestScope scope) {
    const auto& words = scope->context.asked;
    const auto& understanding = scope->part<Understanding>();
    Brief brief{.about = about,
                .to = arguments["to"].stringValue(),
                .language = languageOf(understanding, words, arguments["language"].stringValue(),
                                       m_services.language.language()),
                .attachments = arguments["attachments"].stringValue(),
                .sender = arguments.text("sender").trimmed(),
                .facts = understanding.facts};
    // The person's own words go first, so that facts which the model left out of `about` still
    // reach the letter. Equal texts are not repeated.
    if (!words.isEmpty() && words != about) brief.about = words + "\n" + about;
    if (brief.language == AppLanguage::en && !understanding.language.isEmpty()
        && understanding.language != "en")
        brief.languageCode = understanding.language;
    // The split matters later: `compose` checks the letter's claims against `own`, not against
    // `reference`.
    for (const auto& material : understanding.material)
        (material.aboutSender ? brief.own : brief.reference).push_back(material);

    auto sender = co_await LetterRequest::storedSender(m_services.settings, m_services.ownCard);
    // An argument with "@" is an address and cannot sign a letter, so the stored name takes its
    // place.
    if (brief.sender.isEmpty() || brief.sender.contains('@')) brief.sender = sender.name;
    brief.known = co_await m_services.profile();
    if (sender.phone) brief.known.insert(brief.known.begin(), "phone: " + *sender.phone);

    co_await readAttached(brief, scope);
    // Runs after `readAttached`, which adds to `own`. The first document that yields a name
    // settles the signature, over both the model's argument and the stored name.
    for (const auto& document : brief.own) {
        auto name = LetterBrief::name(document.text, brief.sender);
        if (!name) continue;
        brief.sender = *name;
        break;
    }
    auto answered = co_await m_email.answered(scope);
    if (answered) brief.reference.push_back(*answered);
    const auto& written = scope->part<LetterState>().written;
    // A request to change a letter needs its present text. It comes from an earlier `put` in this
    // request or from `returnToOpenOne`.
    if (!written.isEmpty())
        brief.reference.push_back({.name = "the letter as it stands", .kind = "email", .text = written});
    co_return brief;
}

// Attached files count as the sender's own documents.
Task<> Letters::readAttached(Brief& brief, RequestScope scope) {
    // A copy, since the loop waits for each file and the task's own list could change meanwhile.
    auto attached = scope->part<ScreenTask>().letter.attached;
    std::vector<QString> names;
    for (const auto& [name, path] : attached) {
        names.push_back(name);
        // The file may already be among the request's material. Adding it again would put the same
        // text into the prompt twice.
        if (std::ranges::count(brief.own, std::optional(path), &Understanding::Material::path)) continue;
        auto document = co_await m_services.read(path, scope.stop);
        // A file that cannot be read adds no text, but its name is already in `names`, so the
        // letter can still mention it.
        if (!document) continue;
        document->name = name;
        document->path = path;
        document->aboutSender = true;
        brief.own.push_back(*document);
    }
    // The names of files that are really attached replace what the model gave as `attachments`.
    if (!names.empty()) brief.attachments = Text::joined(names, ", ");
}

// ---- Writing

// Writes the letter again if it claims what the sender's documents do not show, then cuts any such claims that remain.
Task<LetterTools::Letter> Letters::compose(Brief brief, RequestScope scope) {
    auto& clock = m_services.clock;
    auto& provider = m_services.provider;
    auto words = scope->context.asked;
    std::vector<QString> documents;
    for (const auto& document : brief.own) documents.push_back(document.text);

    auto& state = scope->part<LetterState>();
    // The first version is kept in the request's state. If a later step here throws, the next call
    // goes on from it instead of prompting for a whole letter again.
    if (!state.draft) {
        auto first = co_await LetterTools::write(brief, provider, scope);
        state.draft = first;
    }
    auto letter = *state.draft;
    brief.notShown =
        co_await LetterBrief::unsupported(letter.message, documents, words, provider, clock, scope);
    if (!brief.notShown.empty()) {
        OrvaneLog::kernel.info("[Letter] said what the sender's documents do not show: "
                               + personal(Text::joined(brief.notShown, "; ")) + " — written again.");
        // `brief.notShown` now tells the model which claims to avoid. There is just one rewrite,
        // so the work stays bounded however the model answers.
        letter = co_await LetterTools::write(brief, provider, scope);
        // The new letter may bring claims of its own, so it is checked afresh, and what remains is
        // cut from the message.
        auto left =
            co_await LetterBrief::unsupported(letter.message, documents, words, provider, clock, scope);
        letter.message = LetterBrief::without(left, letter.message);
    }
    // Reached only on success. A draft left here would be taken for the next letter, whatever that
    // one is about.
    state.draft.reset();
    co_return letter;
}

// Attaches the file first, as the letter is written from it. Returns the refusal if that fails.
static Task<std::optional<QString>> attachFirst(JsonObject arguments, Letters::Run attachFile,
                                                RequestScope scope) {
    const auto& task = scope->part<ScreenTask>();
    const auto& state = scope->part<LetterState>();
    auto file = LetterRequest::fileFor(state.readers, scope->context.asked, scope->part<Understanding>(),
                                       state.otherHasFile);
    // Nothing means "go on and write": the attachment was refused, a file is already on, or none
    // belongs to this letter.
    if (task.letter.refusedToAttach || !task.letter.attached.empty() || !file) co_return std::nullopt;
    // `file` is present but empty when a file is wanted and its name is not known. The model's
    // argument then supplies the name, and without that the model is told to attach the file
    // itself.
    auto name = file->isEmpty() ? arguments.text("attachments") : *file;
    if (name.isEmpty()) {
        co_return "Not written yet: attach the file the person named first (attach_file) — the letter is "
                  "written from what it says. Then call write_email again.";
    }
    // Starts as a failure, so that a missing `attachFile` and a thrown error both end in the same
    // refusal.
    auto result = ToolResult::failed("Could not attach " + name + ".");
    if (attachFile) {
        JsonObject file{{"name", name}};
        try {
            result = co_await attachFile(file, scope);
        } catch (const Error&) {
            // `result` already reports the failure.
        }
    }
    if (result.succeeded()) co_return std::nullopt;
    co_return "Not written yet: the file the person named goes on first, and it did not: " + result.output;
}

// Whether `where` is true of all files that the person wants attached.
static bool allGo(LetterRequest::FileGoes where, const std::set<QString>& readers,
                  const RequestScope& scope) {
    const auto& words = scope->context.asked;
    const auto& understanding = scope->part<Understanding>();
    auto files = understanding.attach();
    // With no files listed, one nameless entry stands in, so that `fileGoes` is still asked.
    // Otherwise `all_of` would be true of the empty list for any `where`.
    if (files.empty()) files.emplace_back();
    return LetterRequest::wantsAttachment(words, understanding)
           && std::ranges::all_of(files, [&](const auto& file) {
                  return LetterRequest::fileGoes(file.name, readers, words, understanding) == where;
              });
}

// The readers' addresses, if each reader has exactly one on the cards that were read; else the model chooses.
static std::vector<QString> addressesOnCards(const std::set<QString>& readers, const RequestScope& scope) {
    std::vector<QString> all;
    for (const auto& name : scope->context.named) {
        auto words = PersonNames::personWords(name);
        // People who are named in the request but do not read this letter are passed over; their
        // cards must not add a recipient.
        if (std::ranges::none_of(words, [&](auto& word) { return readers.contains(word); })) continue;
        std::set<QString> known;
        for (const auto& card : scope->context.read()) {
            auto shown = PersonNames::nameWords(card);
            // All words of the name must be on the card. One shared word, such as a common family
            // name, does not make it the reader's card.
            bool isTheirs =
                std::ranges::all_of(words, [&](auto& word) { return std::ranges::count(shown, word) > 0; });
            // In a text of over 200 characters, an address need not belong to the person whose
            // name appears there.
            if (!isTheirs || Text::isLongerThan(card, 200)) continue;
            for (const auto& address : RequestWords::emails(card)) known.insert(address);
        }
        // It is all or nothing. If one reader has one address and the next has two or none, the
        // result is empty, so the e-mail is not filled with only some of its readers. The same
        // address on two cards counts once, as `known` is a set.
        if (known.size() != 1) return {};
        all.push_back(*known.begin());
    }
    return all;
}

// One request may want letters to several people. Each letter starts afresh, in its own e-mail.
static void turnTo(const std::set<QString>& readers, const RequestScope& scope) {
    auto& state = scope->part<LetterState>();
    if (LetterRequest::areOthers(readers, state.readers)) {
        auto& task = scope->part<ScreenTask>();
        // A letter kept in `others` makes `write` open a new e-mail before it attaches or writes
        // anything.
        if (task.letter.isWritten) task.letter.others.push_back(state.written);
        // Must come before `attached` is cleared, or the file on the previous letter would be
        // forgotten. The fields not named here, such as the draft and the waiting letter, go back
        // to their defaults.
        state = {.otherHasFile = state.otherHasFile || !task.letter.attached.empty()};
        task.letter.attached.clear();
        task.letter.sendButton.reset();
        task.ownWindow.reset();
        task.letter.isWritten = false;
    }
    // A call that names no reader stays with the current letter and its readers.
    if (!readers.empty()) state.readers = readers;
    // Addresses in the person's own words come first; the cards serve only when there are none.
    state.addresses = LetterRequest::addresses(state.readers, scope->context.asked);
    if (state.addresses.empty()) state.addresses = addressesOnCards(state.readers, scope);
}

// "Make it shorter" means the letter that an earlier request left open; "write an email to Minh" does not.
static void returnToOpenOne(const QString& to, const RequestScope& scope) {
    const auto& open = scope->part<LeftOpen>();
    auto& state = scope->part<LetterState>();
    // Of an address, the part before the "@" serves as the name; a text without "@" is taken
    // whole.
    auto words = PersonNames::personWords(to.section('@', 0, 0));
    // Without a name, the open letter is assumed to be the one meant.
    bool isForThem =
        words.empty() || std::ranges::any_of(words, [&](auto& word) { return open.readers.contains(word); });
    // A letter that this request has begun must not be overwritten by the one left open earlier.
    bool isBegun = !state.written.isEmpty() || state.draft || state.waiting;
    if (isBegun || open.letter.isEmpty() || !isForThem
        || LetterRequest::asksForLetter(scope->context.currentWords()))
        return;
    // With these set, `letterOf` looks for the open e-mail, `brief` offers its text for revision,
    // and `turnTo` sees the same readers and keeps the state.
    state.readers = open.readers;
    state.written = open.letter;
    scope->part<ScreenTask>().letter.sendButton = open.email;
}

Task<ToolResult> Letters::write(JsonObject arguments, Run attachFile, RequestScope scope) {
    auto words = scope->context.asked;
    auto about = arguments.text("about").trimmed();
    if (about.isEmpty()) about = scope->part<Understanding>().task;
    if (about.isEmpty()) about = words;
    if (about.isEmpty()) co_return ToolResult::failed("Say what the email is for in about.");

    const auto& understanding = scope->part<Understanding>();
    // The recipient comes from the argument, else from addresses in `about`, else from the
    // understanding if it has exactly one. With two or more it stays empty, as nothing tells which
    // of them this letter is for.
    auto to = arguments["to"].stringValue().value_or(Text::joined(RequestWords::emails(about), " "));
    if (to.isEmpty() && understanding.recipients.size() == 1) to = understanding.recipients.front();
    // Comes before `turnTo`, which gives the window up again if the letter turns out to be for
    // somebody else.
    co_await m_email.returnToLeft(scope);
    returnToOpenOne(to, scope);
    auto readers = LetterRequest::readers(to, words);
    // These are references on purpose: the steps below change both parts, and the later conditions
    // must see the new values.
    auto& state = scope->part<LetterState>();
    const auto& task = scope->part<ScreenTask>();
    // The open e-mail carries a file, yet all wanted files belong to another letter. A call with
    // other readers is let through, since that may be the very letter.
    if (!task.letter.attached.empty() && !LetterRequest::areOthers(readers, state.readers)
        && allGo(LetterRequest::FileGoes::withAnother, readers, scope)) {
        co_return ToolResult::failed("Not written yet: \"" + task.letter.attached.begin()->first
                                     + "\" is on the open email, and the person named it with another "
                                       "letter. Write that one first.");
    }
    // Must follow the check above, because it can clear `attached`.
    turnTo(readers, scope);
    auto subject = LetterRequest::quotedSubject(words, understanding.exactSubject);
    auto given = LetterRequest::givenMessage(words, about, understanding.exactSubject);
    if (given) {
        // "Reply to “Dinner on Saturday?” that I come" quotes the subject of the answered e-mail.
        auto answered = co_await m_email.subject(scope);
        // If the open e-mail's subject contains the quoted words, they name that e-mail and are
        // not the message. The letter is then composed as usual.
        if (Text::fold(answered).contains(Text::fold(*given))) given.reset();
    }
    // The person's own message goes in word for word, without the model, the documents or the
    // attachment step. `unfinished` can still ask for a file that is lacking.
    if (given) {
        LetterTools::Letter letter{subject.value_or(""), *given};
        co_return co_await m_email.put(letter, OpenEmail::Author::person, scope);
    }
    // A letter waits here when an earlier call composed it but could not put it in, for instance
    // because no e-mail was open. It is then used as it is, without a new prompt.
    if (!state.waiting) {
        // Open a new e-mail first: the file must not go onto the one to somebody else.
        if (!task.letter.others.empty()) co_await m_email.makeRoom(scope);
        // Must come before `brief`, which reads the attached files as the letter's source.
        auto refusal = co_await attachFirst(arguments, attachFile, scope);
        if (refusal) co_return ToolResult::failed(*refusal);
        auto from = co_await brief(arguments, about, scope);
        try {
            auto letter = co_await compose(from, scope);
            if (subject) letter.subject = *subject;
            // Stored before `put`, so that a failure there does not lose the letter.
            state.waiting = letter;
        } catch (const Error& error) {
            co_return ToolResult::failed("Could not write the email: " + error.description);
        }
    }
    // `put` takes its letter by value, which matters because it resets `waiting` on success.
    auto result = co_await m_email.put(*state.waiting, OpenEmail::Author::orvane, scope);
    // Uses `state.readers` rather than `readers`, as `put` may have learned them from the e-mail
    // just now. The note is added whether or not the letter went in.
    bool leavesFileOut = task.letter.attached.empty() && !state.otherHasFile
                         && allGo(LetterRequest::FileGoes::unclear, state.readers, scope);
    if (leavesFileOut) {
        result.output +=
            "\n\nNo file was attached: the person's words leave open with which of their letters it "
            "goes. Ask them.";
    }
    co_return result;
}

// The tool keeps `this`, so the `Letters` must outlive it.
Tool Letters::writeEmail(Run attachFile) {
    return {.name = "write_email",
            .description =
                "Writes a complete professional email — a job application, a leave request, any letter "
                "— and puts the subject and the message into the email that is open. Give what it is "
                "for with every fact the person gave.",
            .parameters =
                {{"about",
                  JsonSchema::string("What the email is for, with every fact the person gave: position, "
                                     "company, dates, reason"),
                  false},
                 {"to", JsonSchema::string("Who receives it: a name, a role or a company; optional"), false},
                 {"language",
                  JsonSchema::choice({"en", "vi"}, "Language of the email; the person's own when left out"),
                  false},
                 {"attachments", JsonSchema::string("Files that go with it, e.g. CV; optional"), false},
                 {"sender", JsonSchema::string("The sender's full name, if known; optional"), false}},
            // A model without a graphics card takes minutes.
            .timeout = 240s,
            .run =
                [this, attachFile](JsonObject arguments, RequestScope scope) {
                    // `attachFile` is copied, not moved, because the tool may run several times in
                    // one request.
                    return write(std::move(arguments), attachFile, std::move(scope));
                },
            .nature = {.needs = {Need::letter},
                       .taints = true,
                       .proves = {Deed::text},
                       .title = L10n::Key::stepWriteEmail,
                       .doing = L10n::Key::writingEmail}};
}

} // namespace orvane
