#include "agent/Identity.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::Identity {

namespace {

bool containsAny(const QString& text, std::initializer_list<const char*> phrases) {
    return std::any_of(phrases.begin(), phrases.end(), [&](auto* phrase) { return text.contains(phrase); });
}

// Whether what stands before a claim makes the assistant its subject: "I was …" and "I am a large language model, …" do,
// "I'm happy to help: TensorFlow, a library …" and "I am Orvane, not a model …" do not.
bool isAboutTheAssistant(const QString& before) {
    static const QString
        self =
            R"((?:\b(?:i am|i'm|i was|i have been|i've been|orvane is|orvane was|(?:tôi|mình|em) (?:là|được|do))|^\W*as|^\W*là))",
        itsName = R"((?: orvane,?)?(?: just| only)?)",
        itsKind = R"((?: an?(?: [\w-]+){0,3} (?:model|assistant|ai|chatbot|bot|program|system)\b)"
                  R"(|(?: một)? (?:mô hình|trợ lý|chatbot|hệ thống|chương trình)\b)?)",
        toTheVerb = R"((?:,? (?:that|which|and|is|was|has|been|\w+ly|ngôn ngữ|lớn|ảo|ai|được|do)\b)*,? $)";
    static const QRegularExpression about(self + itsName + itsKind + toTheVerb,
                                          QRegularExpression::UseUnicodePropertiesOption);
    return before.contains(about);
}

} // namespace

bool claimsBaseVendorIdentity(const QString& reply, const QString& personWords) {
    if (containsAny(Text::lower(personWords), {"gemma", "qwen", "weight", "base model"})) return false;
    auto text = Text::lower(reply).replace(u'’', u'\'');
    static const QRegularExpression name(
        R"(\b(?:i am|i'm|my name is|(?:tôi|mình|em)(?: tên)? là) (?:gemma|qwen)\b)",
        QRegularExpression::UseUnicodePropertiesOption);
    if (text.contains(name)) return true;

    static const QRegularExpression sentenceEnd(R"([.!?\n]+)");
    for (const auto& sentence : text.split(sentenceEnd, Qt::SkipEmptyParts)) {
        for (auto* claim :
             {"trained by google", "developed by google", "created by google", "built by google",
              "made by google", "huấn luyện bởi google", "phát triển bởi google", "tạo ra bởi google",
              "trained by alibaba", "created by alibaba", "developed by openai", "created by openai",
              "created by anthropic"}) {
            auto place = sentence.indexOf(claim);
            if (place >= 0 && isAboutTheAssistant(sentence.first(place))) return true;
        }
    }
    return false;
}

bool asksAboutCreator(const QString& personWords, const Creators& creators) {
    if (creators.empty()) return false;
    return containsAny(
               Text::lower(personWords),
               {"creator",        "creators",       "author",       "authors",       "founder",
                "founders",       "created you",    "made you",     "built you",     "developed you",
                "engineered you", "designed you",   "trained you",  "wrote you",     "coded you",
                "behind you",     "who created",    "who made",     "who built",     "who developed",
                "who engineered", "who designed",   "who wrote",    "who's created", "who is created",
                "who trained",    "created orvane", "built orvane", "made orvane",   "developed orvane",
                "tác giả",        "nhà phát triển", "người tạo",    "cha đẻ",        "nhóm phát triển",
                "sáng lập",       "nguồn gốc",      "tạo ra bạn",   "tạo bạn",       "làm ra bạn",
                "phát triển bạn", "xây dựng bạn",   "viết ra bạn",  "lập trình bạn", "đứng sau bạn",
                "ai tạo",         "ai làm",         "ai viết",      "ai phát triển", "ai xây dựng",
                "ai lập trình",   "do ai",          "bởi ai",       "của ai"})
           || creators.firstNameIn(personWords);
}

QString canonicalAnswer(const QString& personWords, AppLanguage language, const Creators& creators) {
    bool vietnamese = language == AppLanguage::vi;
    if (asksAboutCreator(personWords, creators)) {
        return (vietnamese ? "Mình là Orvane, trợ lý AI chạy cục bộ trên macOS, được phát triển bởi "
                           : "I'm Orvane, a local AI assistant for macOS created by ")
               + creators.joined(language) + ".";
    }
    return vietnamese ? "Mình là Orvane, trợ lý AI chạy cục bộ ngay trên máy Mac của bạn."
                      : "I'm Orvane, a local AI assistant running natively on your Mac.";
}

QString correction(const QString& personWords, const Creators& creators) {
    if (asksAboutCreator(personWords, creators)) {
        return "You are Orvane (Orvane OS), created by software engineers " + creators.joined(AppLanguage::en)
               + " — never claim to be created or trained by Google or any other external vendor. Answer the "
                 "user's question naturally and concisely in the user's language inside final_answer.text.";
    }
    return "You are Orvane, a local AI assistant running natively on this Mac — never claim to be Gemma or "
           "created/trained by Google or any other external vendor. Answer the user's question naturally in "
           "the user's language inside final_answer.text without adding creator names.";
}

} // namespace orvane::Identity
