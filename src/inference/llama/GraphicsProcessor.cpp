#include "inference/llama/GraphicsProcessor.h"

#include "base/Files.h"
#include "base/JsonValue.h"
#include "foundation/OrvaneLog.h"
#include "inference/llama/SharedMemory.h"

#include <algorithm>

namespace orvane {

// Memory needed besides the weights, for what the model reads and computes.
static constexpr qint64 besideWeights = qint64(3) << 29;

static const QString trying = "trying", tryingAgain = "trying again", trusted = "trusted",
                     refused = "refused";

static ggml_backend_dev_t findDevice() {
    static const auto device = []() -> ggml_backend_dev_t {
        // Naming a device makes software drivers visible, too.
        if (GraphicsProcessor::takesSoftware) {
            qputenv("GGML_VK_VISIBLE_DEVICES", "0");
        } else {
            qunsetenv("GGML_VK_VISIBLE_DEVICES");
        }
        if (QByteArrayView(MODEL_RUNTIME_GRAPHICS).isEmpty() || !ggml_backend_load(MODEL_RUNTIME_GRAPHICS))
            return nullptr;
        for (auto type : {GGML_BACKEND_DEVICE_TYPE_GPU, GGML_BACKEND_DEVICE_TYPE_IGPU}) {
            if (auto device = ggml_backend_dev_by_type(type)) return device;
        }
        return nullptr;
    }();
    return device;
}

ggml_backend_dev_t GraphicsProcessor::deviceFor(qint64 bytes) {
    if (m_attempts.isEmpty() || m_isLost) return nullptr;
    // Even the search for devices runs the drivers, which may end the program.
    static const QString search = "search for devices";
    if (stateOf(search) == tryingAgain) return nullptr;
    ggml_backend_dev_t device = nullptr;
    try {
        noteTrying(search);
        device = findDevice();
        note(search, trusted);
    } catch (const Error& error) {
        // On a full disk the attempt cannot be noted. Models then run on the main processor.
        OrvaneLog::model.warning("[Model] The graphics processor stays unused: " + error.description);
        return nullptr;
    }
    if (!device) return nullptr;
    size_t free = 0, total = 0;
    ggml_backend_dev_memory(device, &free, &total);
    // The whole model must fit: with only a part of it there, it is hardly faster.
    return qint64(free) >= bytes + besideWeights ? device : nullptr;
}

// The first tokens of the model's reply to a short prompt. Each processor rounds in its own way, so that an expected token also
// counts if it is nearly the likeliest.
static std::vector<int> firstWords(LanguageModel& model, const std::vector<int>& expected = {}) {
    constexpr float rounding = 0.5;
    auto cache = model.makeCache();
    cache->read(model.prompt({Message::user("Count from one to five.")}).tokens, {});
    std::vector<int> words;
    for (size_t i = 0; i < 8; ++i) {
        auto likely = cache->logits();
        int token = int(std::ranges::max_element(likely) - likely.begin());
        if (!expected.empty() && likely[expected[i]] > likely[token] - rounding) token = expected[i];
        words.push_back(token);
        cache->read({&token, 1}, {});
    }
    return words;
}

std::unique_ptr<LanguageModel> GraphicsProcessor::open(ggml_backend_dev_t device, const QString& model,
                                                       const Open& open) {
    QString attempt = QString(ggml_backend_dev_description(device)) + ", " MODEL_RUNTIME_BUILD ", " + model;
    auto state = stateOf(attempt);
    if (state == trusted) return open(device);
    if (state == refused || state == tryingAgain)
        throw Error("graphics processor", 0, "It failed before with this model.");

    auto expected = firstWords(*open(nullptr));
    noteTrying(attempt);
    try {
        auto opened = open(device);
        if (firstWords(*opened, expected) == expected) {
            note(attempt, trusted);
            OrvaneLog::model.info("[Model] The graphics processor is trusted: " + attempt);
            return opened;
        }
    } catch (const Cancelled&) {
        note(attempt, {});
        throw;
    } catch (const NoRoom&) {
        // There may be room another time.
        note(attempt, {});
        throw;
    } catch (const Error&) {
        note(attempt, refused);
        throw;
    }
    note(attempt, refused);
    throw Error("graphics processor", 0, "The model writes other words there than on the processor.");
}

QString GraphicsProcessor::stateOf(const QString& attempt) const {
    auto known = JsonValue::parse(Files::read(m_attempts).value_or("")).value_or(JsonValue());
    return known[attempt].stringValue().value_or("");
}

void GraphicsProcessor::noteTrying(const QString& attempt) const {
    note(attempt, stateOf(attempt) == trying ? tryingAgain : trying);
}

void GraphicsProcessor::note(const QString& attempt, const QString& state) const {
    auto known = JsonValue::parse(Files::read(m_attempts).value_or("")).value_or(JsonValue());
    auto attempts = known.object() ? *known.object() : JsonObject();
    attempts.set(attempt, state);
    Files::write(m_attempts, JsonValue(attempts).toJson());
}

} // namespace orvane
