/*
 * Opens a conversation with one recipient by handing an address such as sms: or mailto: to the
 * computer's app for it. start() runs the checks in a fixed order: ofNamedPerson() may replace a
 * name with a contact's only number, named() demands that the recipient occurs in the known texts,
 * url() builds the address, and elsewhere() refuses when the person is working in another app that
 * they mentioned. Only then is the address opened, and turnTo() makes the opened app the request's
 * working app. The steps share the request's context through the scope.
 */
#include "people/ConversationTools.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "platform/Contacts.h"
#include "platform/Windows.h"
#include "request/RequestWords.h"
#include "screen/ScreenTask.h"
#include "screen/WorkingApp.h"
#include "tools/StepTexts.h"

#include <QRegularExpression>
#include <QUrlQuery>

#include <algorithm>
#include <set>

namespace orvane::ConversationTools {

namespace {

struct WayNames {
    const char* name;
    const char* scheme;
};
// Must keep the order of the enum Way: start() turns an index here into a Way, and url() uses a
// Way as the index. "email" is at index 5, as is Way::email.
constexpr WayNames ways[] = {{"message", "sms"},       {"imessage", "imessage"},
                             {"facetime", "facetime"}, {"facetime_audio", "facetime-audio"},
                             {"phone", "tel"},         {"email", "mailto"}};

// Whether the text is only an address. "a@b.vn?cc=c@d.vn" is more.
bool isAddress(const QString& text) {
    auto found = RequestWords::emails(text);
    return found.size() == 1 && found.front() == text;
}

// Keeps a plus sign. Empty when the text holds more than a number.
QString phoneNumber(const QString& text) {
    static const QRegularExpression pattern(R"(^\+?[\d\s().\-/]+$)"), between(R"([\s().\-/])");
    auto number = pattern.match(text).hasMatch() ? QString(text).remove(between) : QString();
    // A leading plus counts as a character, so "+12345" passes here, while named() asks for six
    // digits.
    return number.size() > 5 ? number : QString();
}

// Runs of at least four letters, so that short words such as "in" or "on" do not make elsewhere()
// see a match.
std::set<QString> longWords(const QString& text) {
    static const QRegularExpression pattern(R"(\p{L}{4,})");
    std::set<QString> words;
    for (auto found = pattern.globalMatch(Text::fold(text)); found.hasNext();)
        words.insert(found.next().captured());
    return words;
}

// "Nhắn cho Lan trên WhatsApp" is not meant for the app that opens text messages.
std::optional<QString> elsewhere(const Platform& computer, const FocusMemory& focus, const QUrl& url,
                                 const InstalledApp& handler, const RequestScope& scope) {
    auto app = WorkingApp::of(scope, computer.apps, focus);
    if (!app || app->id == handler.id) return {};
    auto windows = computer.windows.all();
    // The title counts besides the app's name, because a site open in a browser shows up only
    // there. With "WhatsApp" in the title and in the person's words, the refusal is returned;
    // without a common long word, the address may open.
    auto window = std::ranges::find(windows, app->pid, &Window::pid);
    auto place = longWords(app->name + " " + (window == windows.end() ? QString() : window->title));
    auto said = longWords(Text::joined(scope->context.said(), " "));
    if (std::ranges::none_of(said, [&](const QString& word) { return place.contains(word); })) return {};
    return "Not opened: the person asked for this in " + app->name + ", and " + url.scheme() + ": would open "
           + handler.name + " instead. Do it in " + app->name + ": look_at_screen and use its own page.";
}

// The request now works in the opened app: the one with a new window, or else the one that handles such addresses.
Task<> turnTo(InstalledApp handler, std::vector<Window> before, Platform computer, Clock& clock,
              RequestScope scope) {
    // A reference into the request's own state: each assignment below changes the working app at
    // once.
    auto& working = scope->part<WorkingApp>().app;
    auto running = [&](auto&& fits) -> std::optional<App> {
        auto apps = computer.apps.running();
        auto found = std::ranges::find_if(apps, fits);
        return found == apps.end() ? std::nullopt : std::optional(*found);
    };
    // A mail program may have to start first.
    for (int test = 0; test < 40; ++test) {
        co_await clock.sleep(200ms, scope.stop);
        auto windows = computer.windows.all();
        // Leaves only the windows whose id was not there before the address was opened.
        std::erase_if(windows,
                      [&](const Window& one) { return std::ranges::count(before, one.id, &Window::id) > 0; });
        auto opened =
            running([&](const App& app) { return std::ranges::count(windows, app.pid, &Window::pid) > 0; });
        if (opened) {
            working = opened;
            break;
        }
        // A browser may use a window that it already has.
        if (test == 7) working = running([&](const App& app) { return app.id == handler.id; });
        // The eighth look comes after 1.6 seconds. If the handler is not running by then,
        // `working` is empty and the loop goes on looking for a new window, for 8 seconds of
        // waiting in all.
        if (test >= 7 && working) break;
    }
    co_await clock.sleep(1s, scope.stop);
}

// "Lan" is not Alan, and "Hà" is not Hạ, but "Ha" may mean either.
bool isCalled(const QString& whole, const QString& name) {
    auto words = Phrases::wordsOf(whole), wanted = Phrases::wordsOf(name);
    auto isSame = [](const Phrases::Word& word, const Phrases::Word& wanted) { return wanted.means(word); };
    // The wanted words must stand side by side and in order: "Lan Phương" is found in "Nguyễn Lan
    // Phương", but "Nguyễn Phương" is not.
    return std::ranges::search(words, wanted, isSame).begin() != words.end();
}

// Replaces a name from the model, if the person named somebody for whom the contacts have exactly one number or address.
Task<std::optional<QString>> ofNamedPerson(Contacts& contacts, QString name, Way way, RequestScope scope) {
    auto said = Text::fold(Text::joined(scope->context.said(), " "));
    bool isName = !name.contains('@') && phoneNumber(name).isEmpty();
    // Looks only at what the person said, not at what was read. Whenever a bare name gets no
    // replacement, start() keeps it as the recipient, named() rejects it, and the model is told to
    // ask.
    if (!isName || !Text::hasWords(said, Text::fold(name))) co_return std::nullopt;
    auto cards = co_await contacts.matching(name);
    std::erase_if(cards, [&](const ContactCard& card) {
        return !isCalled(card.name, name) && !isCalled(card.nickname, name);
    });
    if (cards.size() != 1) co_return std::nullopt;
    // Only email uses the card's addresses; the other ways use its phones. Somebody with two
    // phones and one address is therefore found for an email but not for a call.
    const auto& reached = way == Way::email ? cards.front().emails : cards.front().phones;
    if (reached.size() != 1) co_return std::nullopt;
    // The person did not say this number themselves, so it is noted in the context before start()
    // collects the known texts from there.
    scope->context.noteOwnData(reached.front());
    co_return std::optional(reached.front());
}

Task<ToolResult> start(Platform computer, Clock& clock, const FocusMemory& focus, JsonObject arguments,
                       RequestScope scope) {
    auto name = arguments.text("way"), to = Text::trimmedSpaces(arguments.text("to"));
    auto way = std::ranges::find_if(ways, [&](const WayNames& one) { return name == one.name; });
    if (way == std::end(ways) || to.isEmpty()) co_return ToolResult::failed("way and to are required.");

    if (auto only = co_await ofNamedPerson(computer.contacts, to, Way(way - std::begin(ways)), scope))
        to = *only;
    // Must come after ofNamedPerson(), which may add to the context. Here, text that was read
    // counts as well as the person's own words.
    auto known = scope->context.said();
    const auto& read = scope->context.read();
    known.insert(known.end(), read.begin(), read.end());
    if (!named(to, known)) {
        co_return ToolResult::failed(
            "Not opened: " + to
            + " is not a number or address the person gave or that their Contacts hold for "
              "someone they named. Ask them.");
    }
    auto address = url(Way(way - std::begin(ways)), to, arguments.text("text"), arguments.text("subject"));
    if (!address) co_return ToolResult::failed(to + " is not a phone number or email address.");
    auto failure = "No app on this computer opens " + QString(way->scheme) + ": addresses.";
    auto handlers = computer.apps.appsFor(*address);
    if (handlers.empty()) co_return ToolResult::failed(failure);
    // The first handler is taken for the app that will open the address, here and in turnTo().
    auto refusal = elsewhere(computer, focus, *address, handlers.front(), scope);
    if (refusal) co_return ToolResult::failed(*refusal);
    // The last check for a stop before something visibly happens on the computer.
    throwIfStopped(scope.stop);
    // Must be taken before open(), or turnTo() could not tell the new window from the old ones.
    auto before = computer.windows.all();
    try {
        co_await computer.apps.open(*address);
    } catch (const Error&) {
        co_return ToolResult::failed(failure);
    }
    // Noted before turnTo() waits, so the letter is on record even if the request is stopped
    // meanwhile.
    if (name == "email") scope->part<ScreenTask>().letter.begun.push_back({to, arguments.text("text")});
    co_await turnTo(handlers.front(), before, computer, clock, scope);
    co_return ToolResult::ok(
        "OPENED " + name + " to " + to
        + " in this computer's app for it. Nothing was sent or called. look_at_screen, check it, then "
          "propose_send with the Send or Call button.");
}

} // namespace

std::optional<QUrl> url(Way way, const QString& to, const QString& text, const QString& subject) {
    bool takesAddress = way != Way::message && way != Way::phone;
    QString recipient;
    if (takesAddress && isAddress(to)) recipient = to;
    if (recipient.isEmpty() && way != Way::email) recipient = phoneNumber(to);
    if (recipient.isEmpty()) return {};

    QUrlQuery query;
    // Encodes the value first, so that "a&b" goes in as "a%26b" and text from the model cannot
    // begin another field, such as cc. An empty value leaves its key out.
    auto add = [&](const char* key, const QString& value) {
        if (!value.isEmpty()) query.addQueryItem(key, QString::fromLatin1(QUrl::toPercentEncoding(value)));
    };
    if (way == Way::email) add("subject", subject);
    if (way == Way::email || way == Way::message || way == Way::imessage) add("body", text);
    QUrl url;
    url.setScheme(ways[size_t(way)].scheme);
    // DecodedMode takes the recipient literally: a percent sign in it is escaped and not read as
    // the start of an escape.
    url.setPath(recipient, QUrl::DecodedMode);
    if (!query.isEmpty()) url.setQuery(query);
    return url;
}

bool named(const QString& to, const std::vector<QString>& texts) {
    if (to.contains('@')) {
        return std::ranges::any_of(texts, [&](const QString& text) {
            auto addresses = RequestWords::emails(text);
            return std::ranges::any_of(addresses, [&](const QString& address) {
                return address.compare(to, Qt::CaseInsensitive) == 0;
            });
        });
    }
    auto wanted = phoneNumber(to).remove('+');
    // Also ends the search for a bare name, for which phoneNumber() is empty. With an empty core,
    // a text with just "5" in it would match.
    if (wanted.size() < 6) return false;
    // The country's prefix, or the zero in its place, is optional.
    auto core = wanted.right(9);
    // What stands before the core in a text must be nothing, a single 0, or one to three digits
    // that do not begin with 0, with or without 00. For "+84 901 234 567" the core is "901234567",
    // and "0901 234 567" fits because only "0" is left over.
    static const QRegularExpression prefix(R"(^(?:0|(?:00)?[1-9]\d{0,2})?$)");
    // A run continues over one space at a time; two spaces, a letter or a plus sign end it.
    static const QRegularExpression numbers(R"(\+?\d[\d().\-/]*(?:\s[\d().\-/]+)*)"), digits(R"(\d+)");
    for (const auto& text : texts) {
        for (auto found = numbers.globalMatch(text); found.hasNext();) {
            std::vector<QString> groups;
            for (auto part = digits.globalMatch(found.next().captured()); part.hasNext();)
                groups.push_back(part.next().captured());
            // Two numbers may stand side by side, so a number must consist of whole groups.
            for (size_t first = 0; first < groups.size(); ++first) {
                // Joins the groups from `first` onwards until the number fits or has more than 15
                // digits. In "2024 0901 234 567", starting at 2024 leaves "20240" before the core,
                // which is no prefix; starting at 0901 leaves "0", which is one.
                QString number;
                for (size_t last = first; last < groups.size() && number.size() <= 15; ++last) {
                    number += groups[last];
                    if (number.endsWith(core) && number.chopped(core.size()).contains(prefix)) return true;
                }
            }
        }
    }
    return false;
}

Tool startConversation(Platform computer, Clock& clock, const FocusMemory& focus) {
    // The choices for `way` must be the names in `ways`, since start() refuses any other.
    return {
        .name = "start_conversation",
        .description = "Opens a message, iMessage, FaceTime (video or audio), phone call or email to a phone "
                       "number or address — from the person's words or their Contacts — in this computer's "
                       "own app for it, with the message written in where possible. It never sends or calls: "
                       "look_at_screen, then propose_send.",
        .parameters = {{"way", JsonSchema::choice(
                                   {"message", "imessage", "facetime", "facetime_audio", "phone", "email"},
                                   "message, imessage, facetime, facetime_audio, phone or email")},
                       {"to", JsonSchema::string("The phone number or email address")},
                       {"text",
                        JsonSchema::string("The message or email body, as the person gave it; optional"),
                        false},
                       {"subject", JsonSchema::string("An email's subject; optional"), false}},
        .canGoOnline = "opening a conversation",
        .run =
            [computer, &clock, &focus](JsonObject arguments, RequestScope scope) {
                // The tool keeps references to the clock and the focus memory, so both must
                // outlive it. The arguments and the scope are moved into the coroutine, which
                // needs them across its waits.
                return start(computer, clock, focus, std::move(arguments), std::move(scope));
            },
        .nature = {.alwaysShown = true,
                   .proves = {Deed::opening},
                   .title = L10n::Key::stepConversation,
                   .titleDetail = StepTexts::to},
    };
}

} // namespace orvane::ConversationTools
