#include "foundation/L10n.h"
#include "foundation/LanguageMode.h"
#include "foundation/SpeechVoice.h"

#include <gmock/gmock.h>

#include <QRegularExpression>

using namespace orvane;
using L10n::Key;

namespace {

constexpr AppLanguage languages[] = {AppLanguage::en, AppLanguage::vi};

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
    auto observer = mode.observe([&](AppLanguage language) {
        heard.push_back("changed to " + rawValue(language) + ", stored "
                        + rawValue(LanguageMode::stored(settings)));
    });
    auto listener = notifications.observe(LanguageMode::didChange, [&](const JsonObject& details) {
        heard.push_back("announced " + details["language"].stringValue().value());
    });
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
    for (JsonValue value : {JsonValue("VI"), JsonValue("vi-VN"), JsonValue(""), JsonValue(1)}) {
        settings.set("orvane.language.mode", value);
        EXPECT_EQ(LanguageMode::stored(settings), AppLanguage::en);
    }
    settings.set("orvane.language.mode", "vi");
    EXPECT_EQ(LanguageMode::stored(settings), AppLanguage::vi);
}

TEST(Language, basicVoicesSpeakALittleSlower) {
    EXPECT_EQ(SpeechVoice::of(AppLanguage::vi, VoiceQuality::compact), (SpeechVoice{"vi-VN", 0.46f, 1.05f}));
    EXPECT_EQ(SpeechVoice::of(AppLanguage::vi, VoiceQuality::enhanced), SpeechVoice::of(AppLanguage::vi));
    EXPECT_EQ(SpeechVoice::of(AppLanguage::en), (SpeechVoice{"en-US", 0.52f, 1.0f}));
}

TEST(Texts, fillsPlaceholdersInOnePass) {
    EXPECT_EQ(L10n::format(Key::previewExpiresIn, AppLanguage::vi, {30}), "Đóng sau 30 giây");
    EXPECT_EQ(L10n::format(Key::jobMissed, AppLanguage::en, {"09:30", "write “50% %s %d”"}),
              "Not done in time (09:30): write “50% %s %d”");
}

TEST(Texts, keysHaveNames) {
    EXPECT_EQ(allKeys().size(), 535u);
    for (auto key : allKeys()) EXPECT_EQ(L10n::key(L10n::name(key)), key);
    EXPECT_EQ(L10n::name(Key::stPaneAbout), "stPaneAbout");
    EXPECT_FALSE(L10n::key("StPaneAbout"));
}

// Callers pass exactly these, in this order; both languages must have a place for each.
TEST(Texts, haveThePlaceholdersThatCallersFill) {
    const std::map<Key, QString> arguments = {
        {Key::idleAfter, "%d"},
        {Key::progressReading, "%s"},
        {Key::stepSearch, "%s"},
        {Key::stepOpen, "%s"},
        {Key::stepMusic, "%s"},
        {Key::stepRead, "%s"},
        {Key::stepList, "%s"},
        {Key::stepWrite, "%s"},
        {Key::stepApp, "%s"},
        {Key::stepCloseApp, "%s"},
        {Key::stepsDone, "%d"},
        {Key::sourcesFound, "%d"},
        {Key::typedCount, "%d"},
        {Key::previewExpiresIn, "%d"},
        {Key::previewAlreadySent, "%s"},
        {Key::previewSealedBrowserWarning, "%s"},
        {Key::previewSayCall, "%s%s"},
        {Key::previewSayLetter, "%s%s"},
        {Key::previewSayMessage, "%s%s%s"},
        {Key::chooseFileMatches, "%d%s"},
        {Key::chooseFileAt, "%s"},
        {Key::choosePersonMatches, "%d%s%s"},
        {Key::stepAttach, "%s"},
        {Key::stepProject, "%s"},
        {Key::stepTable, "%s"},
        {Key::orbSecondsFormat, "%d"},
        {Key::stPeopleAlias, "%s%s"},
        {Key::planStep, "%d%d%s"},
        {Key::planDone, "%d"},
        {Key::planResumeHint, "%d%d%d"},
        {Key::jobMissed, "%s%s"},
        {Key::queuedRequest, "%d"},
        {Key::answerSources, "%s"},
        {Key::newMessages, "%s%d"},
        {Key::whyLine, "%s%s%s%d%d%s"},
        {Key::stOpenAtLoginFailed, "%s"},
        {Key::stVoiceFor, "%s"},
        {Key::stCameraContinuityTag, "%s"},
        {Key::stShortcutActive, "%s"},
        {Key::stLogBroken, "%d"},
        {Key::stLogWaiting, "%d"},
        {Key::stExported, "%s"},
        {Key::stPermAutomation, "%s"},
        {Key::stModelMemoryValue, "%s%s"},
        {Key::stModelAfterReopen, "%s"},
        {Key::stModelChooseFooter, "%s"},
        {Key::stModelDownloading, "%s"},
        {Key::stUpdateUpToDate, "%s"},
        {Key::stUpdateAvailable, "%s"},
        {Key::stNotEnoughSpace, "%s"},
        {Key::stSecondsLeft, "%s"},
        {Key::stModelFailed, "%s"},
        {Key::stDownloadPaused, "%s"},
        {Key::suModelForMac, "%s"},
        {Key::focusAllowPrompt, "%s"},
    };
    static const QRegularExpression placeholder("%[sd]");
    for (auto key : allKeys()) {
        for (auto language : languages) {
            auto text = L10n::text(key, language);
            QString found;
            for (const auto& match : placeholder.globalMatch(text)) found += match.captured();
            auto expected = arguments.find(key);
            EXPECT_EQ(found, expected == arguments.end() ? QString() : expected->second)
                << qPrintable(L10n::name(key) + ": " + text);
        }
    }
}

} // namespace
