/*
 * Decides whether a whole utterance is an order to the program itself, and picks the text to say
 * back. match tries a change of language, then gesture control, then fixed phrases. The first two
 * look for a known name and accept it only if the words around it belong to a small vocabulary, so
 * a sentence with other content gives no command. reply takes a command that match returned. Apart
 * from constant word tables, nothing is kept between calls.
 */
#include "voice/LifecycleCommand.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "voice/SpokenText.h"

#include <algorithm>
#include <set>

namespace orvane::LifecycleCommand {

namespace {

using Words = std::vector<QString>;
using WordSet = std::set<QString>;

// Takes a language name out of the text and requires each word left over to be in verbs. "switch
// to English" loses the filler "to" and then the name, so "switch" remains and the result is en. A
// bare "English" leaves nothing and also counts. "from English to Vietnamese" gives nothing,
// because whichever name is taken out, the other one remains.
std::optional<AppLanguage> languageSwitch(const QString& text) {
    static const WordSet fillers{"orvane", "hey", "oi",   "to",   "into", "ve", "nhe",
                                 "nha",    "di",  "giup", "minh", "toi",  "cho"};
    static const WordSet verbs{"switch", "change", "use", "speak", "talk", "set",   "mode", "language",
                               "please", "chuyen", "doi", "dung",  "noi",  "che",   "do",   "sang",
                               "qua",    "ngon",   "ngu", "can",   "you",  "now",   "from", "let",
                               "lets",   "us",     "we",  "i",     "want", "would", "like", "back",
                               "again",  "in",     "hay", "bay",   "gio",  "lai",   "roi",  "bang"};
    static const std::pair<AppLanguage, Words> names[] = {
        {AppLanguage::en, {"english", "tieng anh", "inh lit", "anh ngu", "tieng ang"}},
        {AppLanguage::vi, {"vietnamese", "tieng viet", "viet ngu"}},
    };
    auto words = Text::words(Text::fold(text));
    std::erase_if(words, [](const QString& word) { return fillers.contains(word); });
    // The limit counts the words after the fillers are gone. Text made only of fillers, such as
    // "hey Orvane", stops here and can still match a wake phrase later.
    if (words.empty() || words.size() > 6) return {};
    auto phrase = Text::joined(words, " ");
    for (const auto& [language, spellings] : names) {
        for (const auto& name : spellings) {
            if (!phrase.contains(name)) continue;
            auto rest = Text::words(QString(phrase).replace(name, " "));
            if (std::all_of(rest.begin(), rest.end(),
                            [](const QString& word) { return verbs.contains(word); })) {
                return language;
            }
        }
    }
    return {};
}

// Cuts the name of the feature out and reads the order from the other words: "turn on the
// gestures" leaves "turn on the", where only "on" is not a filler.
std::optional<GestureCommand> gestures(const QString& text) {
    static const WordSet on{"bat", "mo", "on", "enable", "start", "activate"};
    static const WordSet off{"tat", "dong", "off", "disable", "stop", "deactivate"};
    static const WordSet toggle{"toggle", "doi"};
    static const WordSet fillers{"orvane", "hey",    "ok",  "okay", "please", "now",  "the",
                                 "turn",   "switch", "my",  "oi",   "giup",   "minh", "toi",
                                 "cho",    "di",     "nhe", "nha",  "len",    "lai",  "ngay",
                                 "mot",    "chut",   "ho",  "tinh", "nang",   "che",  "do"};
    // The longest first, because the first match wins.
    static const std::vector<Words> names{{"dieu", "khien", "cu", "chi"},
                                          {"dieu", "khien", "bang", "tay"},
                                          {"cu", "chi", "tay"},
                                          {"che", "do", "phantom"},
                                          {"cu", "chi"},
                                          {"hand", "gestures"},
                                          {"hand", "tracking"},
                                          {"gesture", "control"},
                                          {"phantom"},
                                          {"gesture"},
                                          {"gestures"}};
    auto words = Text::words(Text::fold(text));
    if (words.empty() || words.size() > 8) return {};
    for (const auto& name : names) {
        auto found = std::search(words.begin(), words.end(), name.begin(), name.end());
        if (found == words.end()) continue;
        words.erase(found, found + long(name.size()));
        std::optional<GestureCommand> said;
        for (const auto& word : words) {
            auto one = on.contains(word)       ? std::optional(GestureCommand::on)
                       : off.contains(word)    ? std::optional(GestureCommand::off)
                       : toggle.contains(word) ? std::optional(GestureCommand::toggle)
                                               : std::nullopt;
            // One unknown word rejects the text, and so do two different orders, as in "bat tat cu
            // chi". Shorter names are not tried after this: if "cu chi" came before "cu chi tay",
            // the leftover "tay" would reject "tat cu chi tay".
            if ((!one && !fillers.contains(word)) || (one && said && *one != *said)) return {};
            if (one) said = one;
        }
        // A name without an order counts only if it ends in "phantom": "phantom" alone toggles,
        // while "gestures" alone gives nothing.
        return said || name.back() != "phantom" ? said : GestureCommand::toggle;
    }
    return {};
}

} // namespace

std::optional<Command> match(const QString& text) {
    // The spellings are compared whole and with their tone marks, so a new one must be written
    // just as SpokenText::normalized returns it.
    static const std::pair<Simple, WordSet> phrases[] = {
        {Simple::shutdown,
         {"shutdown", "shutdown orvane", "shut down", "shut down orvane", "turn off orvane", "tắt orvane",
          "tắt orvane đi", "thoát orvane", "tắt hệ thống", "quit orvane", "exit orvane", "terminate"}},
        {Simple::goodbye,
         {"bye orvane", "goodbye orvane", "bye bye orvane", "tạm biệt orvane", "chào orvane",
          "good night orvane", "see you orvane", "see you later orvane", "bye", "goodbye", "tạm biệt",
          "good night"}},
        {Simple::sleep,
         {"go to sleep", "sleep orvane", "orvane sleep", "ngủ đi orvane", "ngủ đi", "minimize", "hide",
          "go to sleep orvane"}},
        {Simple::wake,
         {"orvane", "hey orvane", "hi orvane", "hello orvane", "wake up", "wake up orvane", "orvane wake up",
          "dậy đi orvane", "orvane dậy đi"}},
    };
    auto words = SpokenText::normalized(text);
    if (auto language = languageSwitch(words)) return SwitchLanguage{*language};
    if (auto command = gestures(words)) return *command;
    for (const auto& [command, spellings] : phrases) {
        if (spellings.contains(words)) return command;
    }
    return {};
}

QString reply(const Command& command, AppLanguage language) {
    if (auto* change = std::get_if<SwitchLanguage>(&command)) {
        // The answer is in the language just chosen, not in the one passed in.
        return L10n::text(L10n::Key::languageSwitched, change->language);
    }
    if (auto* gesture = std::get_if<GestureCommand>(&command)) {
        return L10n::text(*gesture == GestureCommand::off ? L10n::Key::gesturesOff : L10n::Key::gesturesOn,
                          language);
    }
    // Indexed by the value of Simple, so the order must follow that enum: sleep is 1 and gives
    // sleeping. A new value needs its key at the same position, or the index runs past the end.
    static constexpr L10n::Key keys[] = {L10n::Key::goodbye, L10n::Key::sleeping, L10n::Key::awake,
                                         L10n::Key::shuttingDown};
    return L10n::text(keys[int(std::get<Simple>(command))], language);
}

} // namespace orvane::LifecycleCommand
