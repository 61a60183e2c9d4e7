#include "agent/Identity.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::Identity {

namespace {

bool containsAny(const QString& text, std::initializer_list<const char*> phrases) {
    return std::any_of(phrases.begin(), phrases.end(), [&](auto* phrase) { return text.contains(phrase); });
}

// "I am an open weights large language model, trained by …" and "I was made by …", while "I'm happy to help: TensorFlow, a
// library built by …" and "I am a fan of BERT, a model trained by …" speak of others.
QString ofItself() {
    static const QString
        self =
            R"((?:\b(?:i am|i'm|i was|i have been|i've been|orvane is|orvane was|(?:tôi|mình|em) (?:là|được|do))|^\W*as|^\W*là|^\W*being))",
        itsName = R"((?: orvane,?)?(?: just| only| actually| simply)?)",
        itsKind =
            R"((?: an?(?: (?!(?:of|for|to|in|on|with|who|about|using|not|take|a|an|the)\b)[\w-]+,?){0,8} (?:models?|llm|assistant|ai|chatbot|bot|program|system)\b(?: \(llm\))?)"
            R"(|(?: một)?(?: (?!không|phải)[\w-]+){0,2} (?:mô hình|trợ lý|chatbot|hệ thống|chương trình)\b)?)",
        toTheVerb =
            R"((?:,? (?:that|which|and|is|was|has|been|\w+ly|ngôn ngữ|lớn|ảo|ai|mở|trọng số|nguồn|được|do)\b)*,? )";
    return self + itsName + itsKind + toTheVerb;
}

} // namespace

bool claimsBaseVendorIdentity(const QString& reply, const QString& personWords) {
    if (containsAny(Text::lower(personWords), {"gemma", "qwen", "weight", "base model"})) return false;
    static const QString
        vendor =
            R"((?:the )?(?:(?:gemma|qwen|gemini) team|google|deepmind|openai|alibaba|anthropic|meta ai|microsoft|mistral ai|deepseek)\b)",
        made =
            R"((?:trained|pre-trained|developed|created|built|made|designed|released|engineered|produced))",
        madeInVietnamese = "(?:huấn luyện|đào tạo|phát triển|tạo ra|xây dựng|làm ra|tạo)";
    static const auto options = QRegularExpression::UseUnicodePropertiesOption;
    static const QRegularExpression claims[] = {
        // Its name, or another's for it.
        QRegularExpression(
            R"((?:^|[.!?,] |\n)(?:(?:hi|hello|chào)\W+)?(?:i am|i'm|my name is|you're (?:talking|chatting) (?:to|with)|this is|(?:tôi|mình|em)(?: tên)? là) (?:gemma|qwen|gemini|chatgpt|deepseek)\b)",
            options),
        QRegularExpression(ofItself() + made + "(?: and " + made + ")? (?:by|at) " + vendor, options),
        QRegularExpression(ofItself() + madeInVietnamese + " bởi " + vendor, options),
        QRegularExpression(R"(\b(?:tôi|mình|em) (?:là [^.,]{0,60} )?do )" + vendor + " " + madeInVietnamese,
                           options),
        QRegularExpression("\\b" + vendor + "(?: has)? " + made + " me\\b", options),
        QRegularExpression(
            R"(\b(?:i am|i'm) (?:an?|one of)(?: [\w-]+){0,6} (?:models?|llm|assistant|ai) (?:from|of) )"
                + vendor,
            options),
        QRegularExpression(
            R"(\b(?:i am|i'm|i run|i'm running|i am running) (?:based|built|powered|on top)?(?: on| by)? ?(?:gemma|qwen|gemini|gpt)\b)",
            options),
        // What no vendor has to be named for.
        QRegularExpression(R"(\b(?:i am|i'm|as|being) an? open[- ]weights?\b)", options),
    };
    auto text = Text::lower(reply).replace(u'’', u'\'');
    static const QRegularExpression sentenceEnd(R"([.!?\n]+)");
    auto sentences = text.split(sentenceEnd, Qt::SkipEmptyParts);
    return std::ranges::any_of(claims, [&](const QRegularExpression& claim) {
        return std::ranges::any_of(
            sentences, [&](const QString& sentence) { return sentence.trimmed().contains(claim); });
    });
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
        return (vietnamese ? "Mình là Orvane, trợ lý AI chạy ngay trên máy tính của bạn, được phát triển bởi "
                           : "I'm Orvane, a local AI assistant created by ")
               + creators.joined(language) + ".";
    }
    return vietnamese ? "Mình là Orvane, trợ lý AI chạy ngay trên máy tính của bạn."
                      : "I'm Orvane, a local AI assistant running on your own computer.";
}

QString correction(const QString& personWords, const Creators& creators) {
    if (asksAboutCreator(personWords, creators)) {
        return "You are Orvane (Orvane OS), created by software engineers " + creators.joined(AppLanguage::en)
               + " — never claim to be created or trained by Google or any other external vendor. Answer the "
                 "user's question naturally and concisely in the user's language inside final_answer.text.";
    }
    return "You are Orvane, a local AI assistant running natively on this computer — never claim to be Gemma "
           "or created/trained by Google or any other external vendor. Answer the user's question naturally "
           "in "
           "the user's language inside final_answer.text without adding creator names.";
}

} // namespace orvane::Identity
