/*
 * Checks the choice of language and what depends on it: the stored mode and its announcements,
 * figures, voices and the two-language texts. The checks on texts run over the keys that allKeys()
 * collects from Texts.inc, so a text added there is covered without a change here. The other tests
 * compare fixed examples in English and Vietnamese.
 */
#include "foundation/Figures.h"
#include "foundation/L10n.h"
#include "foundation/LanguageMode.h"
#include "foundation/SpeechVoice.h"

#include <gmock/gmock.h>

#include <QRegularExpression>

using namespace orvane;
using L10n::Key;

namespace {

constexpr AppLanguage languages[] = {AppLanguage::en, AppLanguage::vi};

// Texts.inc is a list of ORVANE_TEXT calls. The macro keeps only the key of each, which turns the
// include into the elements of this vector.
std::vector<Key> allKeys() {
    return {
#define ORVANE_TEXT(key, english, vietnamese) Key::key,
#include "foundation/Texts.inc"
#undef ORVANE_TEXT
    };
}

TEST(Language, changesAreStoredThenAnnouncedOnce) {
    Settings settings;
    NotificationCenter notifications;
    LanguageMode mode(settings, notifications);
    std::vector<QString> heard;
    // The observer reads the settings while it is being told. Had the change been announced before
    // it was stored, the old language would show up in the text.
    auto observer = mode.observe([&](AppLanguage language) {
        heard.push_back("changed to " + rawValue(language) + ", stored "
                        + rawValue(LanguageMode::stored(settings)));
    });
    auto listener = notifications.observe(LanguageMode::didChange, [&](const JsonObject& details) {
        heard.push_back("announced " + details["language"].stringValue().value());
    });
    // Empty settings already mean English, so this changes nothing and nobody is told.
    mode.set(AppLanguage::en);
    EXPECT_TRUE(heard.empty());
    mode.toggle();
    mode.toggle();
    EXPECT_THAT(heard, testing::ElementsAre("changed to vi, stored vi", "announced vi",
                                            "changed to en, stored en", "announced en"));
}

TEST(Language, anythingUnknownInTheSettingsIsEnglish) {
    Settings settings;
    EXPECT_EQ(LanguageMode::stored(settings), AppLanguage::en);
    // The value must match exactly: other case, a region suffix, an empty text and a number all
    // fall back to English instead of failing.
    for (JsonValue value : {JsonValue("VI"), JsonValue("vi-VN"), JsonValue(""), JsonValue(1)}) {
        settings.set("orvane.language.mode", value);
        EXPECT_EQ(LanguageMode::stored(settings), AppLanguage::en);
    }
    settings.set("orvane.language.mode", "vi");
    EXPECT_EQ(LanguageMode::stored(settings), AppLanguage::vi);
}

TEST(Language, writesFiguresAsItsPeopleDo) {
    QDate date(2026, 3, 5);
    // Joins the five results into one line, so that a single comparison per language covers them.
    auto figures = [&](AppLanguage language) {
        return QStringList{Figures::gigabytes(6.9, language), Figures::size(24'500, 1, language),
                           Figures::day(date, language), Figures::dayOfYear(date, language),
                           Figures::time({14, 5}, language)}
            .join(" | ");
    };
    // Sizes count in thousands: 24,500 bytes are 24.5 kB, where steps of 1024 would give 23.9.
    EXPECT_EQ(figures(AppLanguage::en), "6.9 GB | 24.5 kB | Mar 5, 2026 | Mar 5 | 2:05 PM");
    EXPECT_EQ(figures(AppLanguage::vi), "6,9 GB | 24,5 kB | 05/03/2026 | 05/03 | 14:05");
}

TEST(Language, basicVoicesSpeakALittleSlower) {
    EXPECT_EQ(SpeechVoice::of(AppLanguage::vi, VoiceQuality::compact), (SpeechVoice{"vi-VN", 0.46f, 1.05f}));
    // Leaving out the quality means the enhanced voice; only the compact one has to be asked for.
    EXPECT_EQ(SpeechVoice::of(AppLanguage::vi, VoiceQuality::enhanced), SpeechVoice::of(AppLanguage::vi));
    EXPECT_EQ(SpeechVoice::of(AppLanguage::en), (SpeechVoice{"en-US", 0.52f, 1.0f}));
}

TEST(Texts, fillsPlaceholdersInOnePass) {
    EXPECT_EQ(L10n::format(Key::previewExpiresIn, AppLanguage::vi, {30}), "Đóng sau 30 giây");
    // The filled-in text itself contains %s and %d. A second pass over the result would take them
    // for placeholders, so they must come out untouched.
    EXPECT_EQ(L10n::format(Key::jobMissed, AppLanguage::en, {"09:30", "write “50% %s %d”"}),
              "Not done in time (09:30): write “50% %s %d”");
}

TEST(Texts, keysHaveNames) {
    // A name must lead back to the key it came from, and a name in other case leads to none.
    for (auto key : allKeys()) EXPECT_EQ(L10n::key(L10n::name(key)), key);
    EXPECT_EQ(L10n::name(Key::stPaneAbout), "stPaneAbout");
    EXPECT_FALSE(L10n::key("StPaneAbout"));
}

// "Hủy", "xóa", "hòa": the mark stands on the first of two open vowels, in every text alike.
TEST(Texts, spellVietnameseInOneWay) {
    // Finds the mark on the second vowel at the end of a syllable. The final lookahead lets "hoàn"
    // pass, since a letter follows, but catches "hoà"; the lookbehind lets "quý" pass, where the u
    // belongs to the q.
    static const QRegularExpression otherWay("(?:o[àáảãạèéẻẽẹ]|(?<!q)u[ỳýỷỹỵ])(?!\\p{L})",
                                             QRegularExpression::CaseInsensitiveOption
                                                 | QRegularExpression::UseUnicodePropertiesOption);
    for (auto key : allKeys())
        EXPECT_FALSE(L10n::text(key, AppLanguage::vi).contains(otherWay)) << qPrintable(L10n::name(key));
}

// What a caller fills in comes in the same order whatever the language.
TEST(Texts, haveTheSamePlaceholdersInBothLanguages) {
    // Reduces a text to its placeholders in order, so "%s in %d s" becomes "%s%d". Values are
    // filled in by position, so a translation that swaps two of different kinds would break the
    // call.
    auto placeholders = [](const QString& text) {
        static const QRegularExpression placeholder("%[sd]");
        QString found;
        for (const auto& match : placeholder.globalMatch(text)) found += match.captured();
        return found;
    };
    for (auto key : allKeys()) {
        auto en = L10n::text(key, AppLanguage::en), vi = L10n::text(key, AppLanguage::vi);
        // Two empty texts would agree on their placeholders, so emptiness is checked on its own.
        EXPECT_FALSE(en.isEmpty() || vi.isEmpty()) << qPrintable(L10n::name(key));
        EXPECT_EQ(placeholders(en), placeholders(vi)) << qPrintable(L10n::name(key));
    }
}

} // namespace
