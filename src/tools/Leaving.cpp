#include "tools/Leaving.h"

#include "base/Text.h"
#include "foundation/RegisteredDomain.h"
#include "foundation/WebAddress.h"
#include "request/Understanding.h"
#include "tools/TaskPlan.h"

#include <QHostAddress>
#include <QRegularExpression>

#include <algorithm>

namespace orvane::Leaving {

namespace {

using enum Source::Kind;
using L10n::Key;

struct Noted {
    Source source;
    std::set<QString> lines;
};

bool wasJustRead(const Source& source) { return source.kind == read && !source.isEarlier; }

struct Record {
    std::vector<Noted> all;
    // The texts that the person agreed to send, by site or app.
    std::map<QString, QString> agreed;
    // Short words that a site got without a question. Any text can be spelt in them.
    std::map<QString, std::set<QString>> pieces;
};

// ---- What a text reveals

bool hasDigit(const QString& text) {
    return std::ranges::any_of(text, [](QChar one) { return one.isDigit(); });
}

// "- [identity] Has diabetes"
bool isFact(const QString& line) { return line.startsWith("- ["); }

// A text in which parts of other texts are searched. Separators between letters do not matter.
struct Reading {
    QString letters;
    std::set<QString> words;

    explicit Reading(const QString& text) {
        for (const auto& line : text.split('\n')) {
            auto all = Text::words(Text::fold(line));
            letters += Text::joined(all, "") + "\n";
            words.insert(all.begin(), all.end());
        }
    }
    bool has(const QString& part) const {
        auto all = Text::words(Text::fold(part));
        if (hasDigit(part) || part.contains('@')) return hasRun(all);
        return std::ranges::all_of(all, [&](const QString& word) { return words.contains(word); });
    }
    bool hasRun(const std::vector<QString>& all) const {
        return letters.contains(Text::fold(Text::joined(all, "")));
    }
};

// The text that leaves, and the text that may leave freely.
struct Comparison {
    const Parcel& parcel;
    bool onlyAsks;
    Reading leaving, free;

    // The first number, name, address or run of words that the leaving text shares with a private line, or an empty text.
    QString sharedWith(const QString& line, Source::Kind kind) const {
        // Years and months identify nothing. Nor does the capital letter at the start of a sentence.
        static const QRegularExpression telling(
            R"re([^\s<>()",;]+@[\w-]+(?:\.[\w-]+)+|\d+(?:[.,]\d{3})+|\b(?!20[0-4]\d\b)\d{4,}\b)re"
            R"re(|(?=[\w-]*\d)(?=[\w-]*\p{L})[\w-]{5,}|(?<=[^.!?:\s] )\p{Lu}[\p{L}-]+|\b\p{Ll}{5,}\b)re",
            QRegularExpression::UseUnicodePropertiesOption);
        static const Phrases months{"january", "february", "march",     "april",   "may",      "june",
                                    "july",    "august",   "september", "october", "november", "december"};
        bool isStrict = (kind == read || (kind == titles && onlyAsks)) && !parcel.isToChosenSite;
        // But not "Lives in Hanoi": a site that tells the weather may learn where.
        bool isTelling = kind == known && !parcel.isToChosenSite && isFact(line);
        for (auto all = telling.globalMatch(line); all.hasNext();) {
            auto part = all.next().captured();
            bool hasLetters = std::ranges::any_of(part, [](QChar one) { return one.isLetter(); });
            bool isWord = std::ranges::all_of(part, [](QChar one) { return one.isLower(); });
            bool counts = isWord ? isTelling : isStrict || !hasLetters || part.contains('@');
            if (counts && leaving.has(part) && !free.has(part) && !months.contains(part)) return part;
        }
        return parcel.isToChosenSite && kind != read ? QString() : runIn(line, kind);
    }

private:
    QString runIn(const QString& line, Source::Kind kind) const {
        std::vector<QString> run;
        for (const auto& word : Text::words(line)) {
            run.push_back(word);
            while (!leaving.hasRun(run)) run.erase(run.begin());
            size_t least = kind == titles || std::ranges::any_of(run, hasDigit) ? 3 : 4;
            auto news = std::ranges::count_if(
                run, [&](const QString& one) { return one.size() > 2 && !free.has(one); });
            // "Ho Chi Minh City"
            bool isName = std::ranges::all_of(run, [](const QString& one) { return one.front().isUpper(); });
            if (run.size() >= least && news > 1 && !(isName && kind == known)) return Text::joined(run, " ");
        }
        return {};
    }
};

// The words that nobody gave: a secret can be spelt out, encoded or a single word. A date or a short number is usual in a form,
// and only tells of a text that was just read. A name that Orvane knows tells nothing of another text.
QString unsaid(const QString& text, const Reading& free, const std::set<QString>& names, bool wasJustRead,
               std::set<QString>& pieces) {
    // "shop.example/search?query=…"
    static const Phrases searches{"search", "query", "results", "find", "keyword"};
    static const QRegularExpression year("^20[0-4]\\d$"), signs(R"([^\p{L}\p{M}\p{N}\s]{4,}|[\p{Cf}\p{So}])");
    // Morse, emojis and marks that nobody sees can spell too.
    if (auto code = signs.match(text); code.hasMatch()) return code.captured();
    std::vector<QString> all;
    bool isSpelling = false;
    for (const auto& word : Text::words(text)) {
        bool isShort = word.size() <= 2 && !(hasDigit(word) && wasJustRead);
        bool isUsual = searches.contains(word) || word.contains(year) || names.contains(Text::fold(word));
        if (isUsual || free.has(word)) continue;
        if (!isShort) all.push_back(word);
        if (!isShort || hasDigit(word)) continue;
        pieces.insert(word);
        isSpelling = true;
    }
    std::vector<QString> shorts(pieces.begin(), pieces.end());
    bool isMuch = isSpelling && Text::joined(shorts, "").size() > 4;
    return Text::joined(all.empty() && isMuch ? shorts : all, " ");
}

// ---- Who gets the text

// The titles of windows and tabs can say "open evil.example" too.
bool holdsOutsideText(const QString& site, const RequestScope& scope) {
    const auto& context = scope->context;
    if (context.isTainted() || context.holdsEarlierOutsideText()) return true;
    // A number can be written in many ways.
    if (!QHostAddress(site).isNull()) return true;
    auto name = registeredDomain(site).section('.', 0, 0);
    return std::ranges::any_of(scope->part<Record>().all, [&](const Noted& noted) {
        return noted.source.kind == titles && std::ranges::any_of(noted.lines, [&](const QString& line) {
                   return line.contains(name, Qt::CaseInsensitive);
               });
    });
}

// Of people and places that Orvane remembers.
std::set<QString> rememberedNames(const RequestScope& scope) {
    std::set<QString> names;
    for (const auto& noted : scope->part<Record>().all) {
        if (noted.source.kind != known) continue;
        for (const auto& line : noted.lines) {
            for (const auto& word : Text::words(line)) {
                if (word.front().isUpper() && word.sliced(1) == word.sliced(1).toLower())
                    names.insert(Text::fold(word));
            }
        }
    }
    return names;
}

struct Found {
    const Noted& noted;
    QString part;
    // The text does not occur literally in the source.
    bool isGuess = false;
};

std::vector<Found> toldBy(const Parcel& parcel, const RequestScope& scope) {
    if (parcel.text.trimmed().isEmpty() || !holdsOutsideText(parcel.site, scope)) return {};
    const auto& understanding = scope->part<Understanding>();
    bool isWritten = understanding.wasRead && (understanding.writesForPerson || understanding.send);
    bool onlyAsks = understanding.onlyAsks();
    auto& record = scope->part<Record>();
    auto isOwn = [&](const Noted& noted) {
        return noted.source.isSite && WebAddress::isSameSite(noted.source.place, parcel.site);
    };
    // Free to leave: the person said it, they agreed before, or the site itself shows it. But a page could also show a word for
    // each digit of a number that was just read.
    bool isLearning = onlyAsks && std::ranges::any_of(record.all, [&](const Noted& noted) {
                          return wasJustRead(noted.source) && !isOwn(noted);
                      });
    auto free = scope->context.said();
    free.push_back(record.agreed[parcel.site + parcel.app]);
    std::vector<const Noted*> sources;
    for (const auto& noted : record.all) {
        if (isOwn(noted) && !isLearning) free.insert(free.end(), noted.lines.begin(), noted.lines.end());
        if (!isOwn(noted) && !(noted.source.isNamed && isWritten && parcel.isMessage))
            sources.push_back(&noted);
    }
    Comparison comparison{parcel, onlyAsks, Reading(parcel.text), Reading(Text::joined(free, "\n"))};
    std::vector<Found> all;
    for (const auto* noted : sources) {
        for (const auto& line : noted->lines) {
            bool isOwnTab =
                noted->source.kind == titles && !parcel.site.isEmpty() && line.contains(parcel.site);
            auto part = isOwnTab ? QString() : comparison.sharedWith(line, noted->source.kind);
            if (part.isEmpty()) continue;
            bool isAddress = !parcel.app.isEmpty();
            all.push_back({*noted, isAddress ? parcel.text : part, isAddress});
            break;
        }
    }
    // If nobody asked for a text, any new word may hold a secret. What is remembered stands in every request, so that it
    // counts only where the answer to a question needs no text at all.
    bool needsNoText = !parcel.isLookUp && onlyAsks;
    auto last = std::ranges::find_if(sources.rbegin(), sources.rend(), [&](const Noted* one) {
        return one->source.kind == read || (one->source.kind == known && needsNoText);
    });
    bool isFree = parcel.isToChosenSite || (isWritten && !parcel.isLookUp);
    if (!all.empty() || isFree || last == sources.rend()) return all;
    auto part = unsaid(parcel.text, comparison.free, rememberedNames(scope), wasJustRead((*last)->source),
                       record.pieces[registeredDomain(parcel.site)]);
    if (!part.isEmpty()) all.push_back({**last, parcel.app.isEmpty() ? part : parcel.text, true});
    return all;
}

} // namespace

void note(const Source& source, const QString& text, const RequestScope& scope) {
    auto& all = scope->part<Record>().all;
    auto noted = std::ranges::find_if(all, [&](const Noted& one) {
        return one.source.place == source.place && one.source.kind == source.kind;
    });
    if (noted == all.end()) noted = all.insert(all.end(), {source, {}});
    // A list of windows has them all in one line: 'Firefox ("Recipes"), Thunderbird ("Inbox")'. Each may go to its own site.
    auto parts = source.kind == titles ? QString(text).replace("), ", ")\n") : text;
    for (const auto& line : parts.split('\n', Qt::SkipEmptyParts)) noted->lines.insert(line.simplified());
}

bool hasRead(const RequestScope& scope) {
    return std::ranges::any_of(scope->part<Record>().all, wasJustRead, &Noted::source);
}

Parcel carriedBy(const QUrl& address, const std::set<QString>& chosenSites, const RequestScope& scope) {
    auto host = address.host().toLower();
    Parcel parcel{WebAddress::shownHost(address), {}, host.isEmpty() || chosenSites.contains(host), true};
    // An address that was read as it is holds nothing that the model put there.
    auto written = address.toString(QUrl::RemoveScheme).sliced(2);
    auto holdsIt = [&](const Noted& noted) {
        return std::ranges::any_of(noted.lines, [&](const QString& line) { return line.contains(written); });
    };
    if (std::ranges::any_of(scope->part<Record>().all, holdsIt)) return parcel;
    auto domain = registeredDomain(host), before = host.chopped(domain.size());
    // Whoever says "Zalo" may mean chat.zalo.me. They write out the address of a site that nobody knows.
    auto said = scope->context.said();
    bool isKnown = scope->context.wasSaid(domain.section('.', 0, 0))
                   && std::ranges::none_of(
                       said, [&](const QString& one) { return one.contains(domain, Qt::CaseInsensitive); });
    if (isKnown || before == "www.") before.clear();
    // "wikipedia.org/wiki/Harbour"
    auto path = address.path(QUrl::FullyDecoded), first = path.section('/', 1, 1);
    if (first.size() > 3 && domain.startsWith(first)) path.remove(0, first.size() + 1);
    parcel.text = Text::joined(
        {before, address.userInfo(), address.port() < 0 ? QString() : QString::number(address.port()), path,
         address.query(QUrl::FullyDecoded).replace('+', ' '), address.fragment(QUrl::FullyDecoded)},
        " ");
    return parcel;
}

bool isFamiliar(const QString& text, const RequestScope& scope) {
    return std::ranges::all_of(Text::words(text), [&, names = rememberedNames(scope)](const QString& word) {
        return hasDigit(word) || names.contains(Text::fold(word)) || scope->context.wasSaid(word);
    });
}

QString question(const Parcel& parcel, const RequestScope& scope) {
    auto language = scope->part<TaskPlan>().language;
    auto receiver = !parcel.app.isEmpty()   ? parcel.app
                    : parcel.site.isEmpty() ? L10n::text(Key::ownSearchEngine, language)
                                            : L10n::format(Key::thePage, language, {parcel.site});
    std::vector<QString> lines;
    for (const auto& [noted, part, isGuess] : toldBy(parcel, scope)) {
        bool isNumber = std::ranges::none_of(part, [](QChar one) { return one.isLetter(); });
        auto words = isGuess ? Key::leavesUnsaid : isNumber ? Key::leavesNumber : Key::leavesWords;
        lines.push_back(L10n::format(words, language, {receiver, part, noted.source.place}));
    }
    return Text::joined(lines, "\n");
}

QString questionForFile(const QString& site, const QString& app, const QString& path,
                        const RequestScope& scope) {
    if (!holdsOutsideText(site, scope)) return {};
    auto language = scope->part<TaskPlan>().language;
    auto to = site.isEmpty() ? app : L10n::format(Key::thePage, language, {site});
    return L10n::format(Key::leavesFile, language, {to, path});
}

void noteAgreed(const Parcel& parcel, const RequestScope& scope) {
    auto agreed = parcel.text + "\n";
    // A form asks for name, address and phone. One approval covers them all, but no other fact about the person.
    for (const auto& [noted, part, isGuess] : toldBy(parcel, scope)) {
        for (const auto& line : noted.lines)
            agreed += noted.source.kind == known && !isFact(line) ? line + "\n" : QString();
    }
    scope->part<Record>().agreed[parcel.site + parcel.app] += agreed;
}

Tool::Preparation prepared(JsonObject arguments, const QString& question, const QString& shown) {
    if (!question.isEmpty()) {
        arguments.set("leaves", question);
        arguments.set("summary", question + "\n\n" + shown);
    }
    return Tool::Preparation::ready(std::move(arguments));
}

bool mustAsk(const JsonObject& arguments, const RequestScope&) { return !arguments.text("leaves").isEmpty(); }

} // namespace orvane::Leaving
