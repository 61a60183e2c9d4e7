/*
 * Loads a model on the graphics processor if that has room and passes its check, and otherwise on
 * the main processor. load() hands its own way of opening the file to GraphicsProcessor, which may
 * use it twice: first without the device, for the words to expect, then with it. An Error from
 * there is only logged, and the model is then opened on the main processor.
 */
#include "inference/llama/LlamaRuntime.h"

#include "foundation/OrvaneLog.h"
#include "inference/llama/Backends.h"
#include "inference/llama/GraphicsProcessor.h"
#include "inference/llama/LlamaModel.h"
#include "inference/llama/RuntimeLog.h"

#include <QFileInfo>

#include <set>
#include <thread>

namespace orvane {

// Two threads on one core only get in each other's way.
static int physicalCores() {
    std::set<QByteArray> cores;
    for (int cpu = 0;; ++cpu) {
        QFile siblings(QString("/sys/devices/system/cpu/cpu%1/topology/thread_siblings").arg(cpu));
        if (!siblings.open(QFile::ReadOnly)) break;
        // CPUs on one core list the same siblings, so the set keeps one entry per core: 8 CPUs in
        // pairs give 4.
        cores.insert(siblings.readAll());
    }
    return cores.empty() ? int(std::thread::hardware_concurrency()) : int(cores.size());
}

LlamaRuntime::LlamaRuntime(const QString& graphicsAttempts)
    : m_graphics(std::make_shared<GraphicsProcessor>(graphicsAttempts)) {
    RuntimeLog::listen();
}

std::unique_ptr<LanguageModel> LlamaRuntime::load(const ModelFiles& files, Options options,
                                                  const std::stop_token& stop) {
    loadBackends();
    if (options.threads <= 0) options.threads = physicalCores();
    auto open = [&](ggml_backend_dev_t device) -> std::unique_ptr<LanguageModel> {
        auto params = llama_model_default_params();
        // Returning false ends the loading. The library takes a plain function pointer, so the
        // lambda captures nothing and gets the stop through the user data.
        params.progress_callback = [](float, void* stop) {
            return !static_cast<const std::stop_token*>(stop)->stop_requested();
        };
        params.progress_callback_user_data = const_cast<std::stop_token*>(&stop);
        // Null as the first entry means the main processor alone.
        ggml_backend_dev_t devices[] = {device, nullptr};
        params.devices = devices;
        llama_model_ptr model(
            llama_model_load_from_file(QFile::encodeName(files.weights).constData(), params));
        if (!model) RuntimeLog::throwFailure("The model could not be loaded.", stop);
        auto loaded =
            std::make_unique<LlamaModel>(std::move(model), files, options, device ? m_graphics : nullptr);
        // Fail now, while the model can still be loaded on the main processor.
        if (device) loaded->reserve();
        return loaded;
    };
    // The size of the file stands for the memory that the weights need.
    if (auto device = m_graphics->deviceFor(QFileInfo(files.weights).size())) {
        try {
            return m_graphics->open(device, files.weightsSha256, open);
        } catch (const Error& error) {
            OrvaneLog::model.info("[Model] Not on the graphics processor: " + error.description);
        }
    }
    return open(nullptr);
}

} // namespace orvane
