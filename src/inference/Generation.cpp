#include "inference/Generation.h"

#include "base/Text.h"
#include "inference/ConversationLength.h"
#include "inference/FreeSampler.h"
#include "inference/GuidedSampler.h"
#include "inference/Logits.h"
#include "tools/ReplyCleaner.h"
#include "tools/ToolCallParser.h"

#include <QStringDecoder>

namespace orvane {

// The most tokens that a model may spend on thinking.
static constexpr int maxThinking = 1500;
// The most tokens for a text that a tool call writes: some 4,000 words.
static constexpr int longestText = 6144;

namespace {

class IncompleteReply : public Error {
public:
    IncompleteReply() : Error("guided decoding", 1, "The reply was not complete within its budget.") {}
};

} // namespace

// Models know only two sides, so tool results count as the person's. Some templates want the sides to alternate.
static std::vector<Message> chat(const std::vector<Message>& messages) {
    std::vector<Message> chat;
    for (const auto& message : messages) {
        auto next = message.role == Message::Role::tool ? Message::user(message.asResult()) : message;
        if (!chat.empty() && chat.back().role == next.role) {
            chat.back().content += "\n\n" + next.content;
        } else {
            chat.push_back(std::move(next));
        }
    }
    return chat;
}

Generation::Generation(LoadedModel& loaded, GenerateRequest request, Options options,
                       std::shared_ptr<const Request> trace, EventSink<InferenceEvent> sink,
                       std::stop_token stop)
    : m_loaded(loaded),
      m_request(std::move(request)),
      m_options(options),
      m_trace(std::move(trace)),
      m_sink(std::move(sink)),
      m_stop(std::move(stop)) {}

QString Generation::run() {
    try {
        m_prompt = prompt();
        // No later prompt continues from the end of a reading pass.
        if (m_request.reading && m_prompt.partings.size() > 1) m_prompt.partings.pop_back();
        if (!m_options.guided || m_request.jsonSchema.value_or(QString()).isEmpty()) return free();
        try {
            return guided();
        } catch (const Error& error) {
            if (m_loaded.model->isLost() || dynamic_cast<const DamagedModel*>(&error)) throw;
            auto reply = ReplyCleaner::withoutThinking(m_reply);
            bool isIncomplete = dynamic_cast<const IncompleteReply*>(&error);
            if (isIncomplete && (ToolCallParser::parse(reply) || ToolCallParser::cutOffAnswer(reply))) {
                m_trace->note("guided decoding salvaged partial output on " + error.description);
                return "length";
            }
            if (!m_reply.isEmpty()) m_sink.send({InferenceEvent::Kind::restart, {}});
            m_trace->note("guided decoding fallback: " + error.description);
            return free();
        }
    } catch (const Cancelled&) {
        return "cancelled";
    }
}

int Generation::replyTokens() const {
    return std::max(m_request.maxTokens, m_request.answerMaxTokens.value_or(0));
}

// The conversation, shortened so that the reply still fits into the model's memory.
ModelPrompt Generation::prompt() const {
    auto messages = m_request.messages;
    int capacity = m_loaded.model->capacity();
    int room = capacity - std::min(replyTokens(), capacity / 2);
    for (int most = room;;) {
        auto prompt = m_loaded.model->prompt(chat(messages));
        int excess = int(prompt.tokens.size()) - room;
        if (excess <= 0) return prompt;
        auto isAsked = [](const Message& message) { return message.role == Message::Role::user; };
        auto request = std::ranges::find_if(messages.rbegin(), messages.rend(), isAsked);
        auto place = request == messages.rend() ? 0 : size_t(messages.rend() - request) - 1;
        // Templates add tokens of their own.
        most = std::min(most, room) - excess / 8 - 16;
        if (!ConversationLength::fit(messages, place, most, *m_loaded.vocabulary))
            throw InferenceError(InferenceError::Kind::failed,
                                 "This is more than the model can read at once.");
    }
}

ModelCache& Generation::readPrompt(const char* note, const std::vector<int>& guess) {
    auto start = std::chrono::steady_clock::now();
    auto slot = m_options.reusePrefix ? m_request.slot() : PromptPrefix::Slot::none;
    auto [cache, reused] = m_loaded.prefix.read(slot, m_prompt, m_stop, guess);
    if (reused > 0) {
        auto time = seconds(std::chrono::steady_clock::now() - start);
        m_trace->note(QString("%1%2 tokens (%3 s to first step)").arg(note).arg(reused).arg(time, 0, 'f', 2));
    }
    m_reply.clear();
    onBegin();
    return cache;
}

// Removes a wrong guess of `wrong` tokens. Returns the tokens that the model forgot with it and must read again.
static std::vector<int> takeBack(ModelCache& cache, int wrong) {
    if (wrong == 0) return {};
    std::vector<int> tokens(cache.tokens().begin(), cache.tokens().end() - wrong);
    int left = cache.cutTo(int(tokens.size()));
    tokens.erase(tokens.begin(), tokens.begin() + left);
    return tokens;
}

// A guess takes room in the model's memory and must not make a long reply end sooner.
static bool hasRoomToGuess(size_t read, const LanguageModel& model) {
    return int(read) + 2 * (ModelCache::longestGuess + 1) < model.capacity();
}

QString Generation::guided() {
    GuidedSampler sampler(
        m_loaded.grammars.constraint(m_loaded.id, *m_request.jsonSchema, m_loaded.model->vocabulary()),
        m_request.temperature);
    auto& guesser = m_loaded.guesses.try_emplace(m_request.slot(), *m_loaded.model).first->second;
    guesser.begin(m_request.usualReply.toUtf8());
    // Tokens that the model has read beyond the reply so far; the first `right` of them were right.
    std::vector<int> guess;
    size_t right = 0;
    if (m_options.guess && hasRoomToGuess(m_prompt.tokens.size(), *m_loaded.model))
        guess = guesser.next(sampler.constraint(), {}, {}, 0);
    ModelCache& cache = readPrompt("guided prompt prefix reused: ", guess);
    QStringDecoder decoder(QStringDecoder::Utf8);
    QByteArray reply;
    auto write = [&](QByteArrayView piece) {
        reply += piece;
        send(decoder(piece));
    };
    // Leaves room to close the reply before the model's memory is full.
    const int room = m_loaded.model->capacity() - int(cache.tokens().size() - guess.size()) - 1;
    const int atFirst = std::min(m_request.maxTokens, room);
    int budget = atFirst;
    for (int position = 0;; ++position) {
        throwIfStopped(m_stop);
        if (position >= budget || !m_loaded.prefix.makeRoom(cache, 1)) throw IncompleteReply();
        int token = sampler.next(cache.logits(int(guess.size() - right)), budget - position);
        write(m_loaded.model->piece(token));
        if (budget == atFirst) budget = std::min(budgetFor(m_reply), room);
        if (auto ending = guesser.ending(sampler.constraint(), reply)) {
            write(*ending);
            break;
        }
        if (right < guess.size() && guess[right] == token) {
            ++right;
            continue;
        }
        auto unread = takeBack(cache, int(guess.size() - right));
        unread.push_back(token);
        guess.clear();
        if (m_options.guess && hasRoomToGuess(cache.tokens().size(), *m_loaded.model)) {
            auto read = cache.tokens();
            read.insert(read.end(), unread.begin(), unread.end());
            auto conversation = std::span(read).subspan(size_t(m_prompt.systemText));
            guess = guesser.next(sampler.constraint(), reply, conversation, right);
        }
        right = 0;
        unread.insert(unread.end(), guess.begin(), guess.end());
        m_loaded.prefix.makeRoom(cache, int(unread.size()));
        cache.read(unread, m_stop, {.guessed = int(guess.size())});
        // A graphics processor is still reading the token, so this takes no extra time.
        sampler.prepare();
    }
    return sampler.wasCut() ? "length" : "stop";
}

QString Generation::free() {
    ModelCache& cache = readPrompt("prompt prefix reused: ");
    FreeSampler sampler(m_request.temperature);
    QStringDecoder decoder(QStringDecoder::Utf8);
    int thinking = 0, answer = 0, generated = 0, budget = m_request.maxTokens;
    bool isThinking = false;
    QString reason;
    while (reason.isEmpty()) {
        throwIfStopped(m_stop);
        int token = sampler.next(cache.logits());
        if (m_loaded.model->endsReply(token)) {
            reason = "stop";
            break;
        }
        ++generated;
        if (QString piece = decoder(m_loaded.model->piece(token)); !piece.isEmpty()) {
            send(piece);
            // Every marker of thinking ends with '>'.
            if (piece.contains('>')) isThinking = ReplyCleaner::isInsideThinking(m_reply);
            ++(isThinking ? thinking : answer);
            if (!isThinking && answer >= budget) budget = std::max(budget, budgetFor(m_reply));
            if (thinking == maxThinking || answer >= budget) reason = "length";
        }
        // Some tokens are invisible, and a model may write them forever.
        if (generated == budget + maxThinking || !m_loaded.prefix.makeRoom(cache, 1)) reason = "length";
        if (reason.isEmpty()) cache.read({&token, 1}, m_stop);
    }
    m_trace->note(QString("tokens: prompt=%1, generated=%2").arg(m_prompt.tokens.size()).arg(generated));
    return reason;
}

int Generation::budgetFor(const QString& reply) const {
    auto words = ReplyCleaner::withoutThinking(reply);
    if (ToolCallParser::isAnswerCall(words)) return replyTokens();
    auto tool = m_request.longCalls.empty() ? std::nullopt : ToolCallParser::toolBegun(words);
    return tool && m_request.longCalls.contains(*tool) ? longestText : m_request.maxTokens;
}

QString describePicture(LoadedModel& loaded, const QString& path, const QString& question,
                        const std::function<void()>& onBegin, const std::stop_token& stop) {
    constexpr int longest = 4000, maxTokens = 1500, largestPicture = 4096;
    ModelCache& cache = loaded.prefix.emptyCache();
    loaded.prefix.makeRoom(cache, largestPicture + maxTokens);
    loaded.model->look(cache, path, question, stop);
    onBegin();
    FreeSampler sampler(0);
    QStringDecoder decoder(QStringDecoder::Utf8);
    QString text;
    for (int i = 0; i < maxTokens; ++i) {
        int token = sampler.next(cache.logits());
        if (loaded.model->endsReply(token)) break;
        text += decoder(loaded.model->piece(token));
        if (text.size() > longest && Text::isLongerThan(text, longest)) break;
        cache.read({&token, 1}, stop);
    }
    return text;
}

// The beginning that such requests share. One token after the system text stays, since the last token is always read
// again. The last word goes, since its tokens may change when more words follow.
static ModelPrompt usualBeginning(ModelPrompt prompt) {
    int end = std::max(prompt.systemText + 1, prompt.partings.back() - 1);
    prompt.tokens.resize(std::min(prompt.tokens.size(), size_t(end)));
    prompt.partings = {prompt.systemText};
    return prompt;
}

void loadSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop) {
    std::set<GenerateRequest::PrefixSlot> slots;
    for (const auto& request : usual) {
        if (!loaded.prefix.hasDisk() || !slots.insert(request.slot()).second) continue;
        auto prompt = loaded.model->prompt(chat(request.messages));
        // Some templates leave out the system text.
        if (prompt.systemText == 0) continue;
        prompt = usualBeginning(std::move(prompt));
        if (loaded.prefix.isOnDisk(prompt)) loaded.prefix.read(request.slot(), std::move(prompt), stop);
    }
}

void readSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop) {
    // The prompts of each slot, in the order in which a request needs them.
    std::vector<std::pair<GenerateRequest::PrefixSlot, std::vector<ModelPrompt>>> slots;
    for (const auto& request : usual) {
        auto prompt = loaded.model->prompt(chat(request.messages));
        if (prompt.systemText == 0) continue;
        auto slot = std::ranges::find(slots, request.slot(), [](const auto& entry) { return entry.first; });
        if (slot == slots.end()) slot = slots.insert(slot, {request.slot(), {}});
        slot->second.push_back(std::move(prompt));
    }
    for (auto& [slot, prompts] : slots) {
        auto first = usualBeginning(prompts.front());
        // The places where the other prompts differ from this one.
        for (auto& prompt : prompts) {
            prompt.partings = {prompt.systemText};
            for (const auto& other : prompts) {
                auto end = std::ranges::mismatch(prompt.tokens, other.tokens).in1;
                prompt.partings.push_back(std::min(int(end - prompt.tokens.begin()), prompt.systemText));
            }
            std::ranges::sort(prompt.partings);
        }
        auto beginning = [](ModelPrompt prompt, int length) {
            prompt.systemText = length;
            // One token more, since the last one is always read again.
            prompt.tokens.resize(std::min(prompt.tokens.size(), size_t(length) + 1));
            return prompt;
        };
        auto read = [&, slot = slot](ModelPrompt prompt) {
            loaded.prefix.read(slot, std::move(prompt), stop);
        };
        bool isNew = !loaded.prefix.holds(slot);
        for (const auto& prompt : prompts) {
            // Other requests continue from the part that all prompts share.
            for (int length : {prompt.partings.front(), prompt.systemText}) {
                auto text = beginning(prompt, length);
                if (!loaded.prefix.hasDisk() || loaded.prefix.isOnDisk(text)) continue;
                read(std::move(text));
                isNew = true;
            }
        }
        // The first prompt is needed next. A prompt that a request left in memory begins the same way.
        if (isNew) read(first);
    }
}

void Generation::send(const QString& piece) {
    if (piece.isEmpty()) return;
    m_reply += piece;
    m_sink.send({InferenceEvent::Kind::token, piece});
}

} // namespace orvane
