/*
 * Checks a small model on a software Vulkan driver against the same model on the processor, while
 * two driver calls can be made to fail at will. The two lookup functions exported here stand
 * before those of the real library: both go through find(), which asks the library and swaps the
 * submit and allocate calls for wrappers. The wrappers read the flags isLost and isFull at every
 * call, so the test can break a device that is already in use. It then loads the model again after
 * each failure and compares replies and state keys with those of the processor.
 */
#include "inference/llama/GraphicsProcessor.h"

#include "base/Files.h"
#include "inference/Generation.h"
#include "inference/llama/LlamaRuntime.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>

#include <gtest/gtest.h>

#include <dlfcn.h>

using namespace orvane;

// The driver's functions as the runtime finds them, so that a device can be lost, or full. Only the calls are ours.
static std::atomic<bool> isLost = false, isFull = false;

namespace {

using Function = void (*)();
using Find = Function (*)(void*, const char*);

// Looking the name up through the library's own handle matters: a search of the whole program
// could find the functions of the same name exported below, and find() would call itself without
// end.
Find original(const char* name) {
    static void* library = dlopen("libvulkan.so.1", RTLD_NOW);
    return reinterpret_cast<Find>(dlsym(library, name));
}

// Filled by find() before it hands out submit(), so a caller that got submit() from there has the
// driver's function behind it.
int (*submitOriginal)(void*, uint32_t, const void*, void*) = nullptr;
int submit(void* queue, uint32_t count, const void* work, void* fence) {
    constexpr int deviceLost = -4;
    return isLost ? deviceLost : submitOriginal(queue, count, work, fence);
}

int (*allocateOriginal)(void*, const void*, const void*, void*) = nullptr;
int allocate(void* device, const void* size, const void* how, void* memory) {
    constexpr int outOfDeviceMemory = -2;
    return isFull ? outOfDeviceMemory : allocateOriginal(device, size, how, memory);
}

// Only a function that the library really has is replaced. A name it does not know stays null, so
// the caller still sees what the driver lacks.
Function find(const char* finder, void* owner, const char* name) {
    auto found = original(finder)(owner, name);
    if (found && name == std::string_view("vkQueueSubmit")) {
        submitOriginal = reinterpret_cast<decltype(submitOriginal)>(found);
        return reinterpret_cast<Function>(submit);
    }
    if (found && name == std::string_view("vkAllocateMemory")) {
        allocateOriginal = reinterpret_cast<decltype(allocateOriginal)>(found);
        return reinterpret_cast<Function>(allocate);
    }
    return found;
}

} // namespace

extern "C" {
__attribute__((visibility("default"))) Function vkGetInstanceProcAddr(void* instance, const char* name) {
    // The library would return its own device lookup for this name, and functions found through
    // that would pass by find(). The plus turns the lambda into a plain function pointer, which
    // the cast needs.
    if (name == std::string_view("vkGetDeviceProcAddr"))
        return reinterpret_cast<Function>(
            +[](void* device, const char* name) { return find("vkGetDeviceProcAddr", device, name); });
    return find("vkGetInstanceProcAddr", instance, name);
}
__attribute__((visibility("default"))) Function vkGetDeviceProcAddr(void* device, const char* name) {
    return find("vkGetDeviceProcAddr", device, name);
}
}

// Mesa's software driver stands in for a graphics processor.
TEST(GraphicsProcessor, writesStopsAndIsLostWithoutHarm) {
    if (QByteArrayView(MODEL_RUNTIME_GRAPHICS).isEmpty())
        GTEST_SKIP() << "The module for graphics is not there.";
    GraphicsProcessor::takesSoftware = true;
    QDir drivers("/usr/share/vulkan/icd.d");
    // The Vulkan loader reads this variable when it looks for drivers, so it has to be set before
    // the first load. With no match, value(0) is an empty name and not an error.
    qputenv("VK_ICD_FILENAMES", drivers.filePath(drivers.entryList({"lvp_icd*"}).value(0)).toUtf8());
    TemporaryFolder folder;
    auto attempts = folder.path("graphics.json");
    ModelFiles files{.weights = TEST_MODELS "/plain.gguf", .weightsSha256 = "one"};
    SystemClock clock;
    // Joins the reason for the end and the text, so that one comparison covers both. run() returns
    // before reading starts, and without finish() the last next() would wait for ever.
    auto ask = [&](LoadedModel& loaded, int maxTokens, std::stop_token stop = {}) {
        auto [events, sink] = makeEventStream<InferenceEvent>();
        GenerateRequest request{.messages = {Message::user("Count.")}, .maxTokens = maxTokens};
        auto reason = Generation(loaded, request, {}, std::make_shared<Request>(clock), sink, stop).run();
        sink.finish();
        QString reply;
        while (auto event = await(events.next())) reply += event->text;
        return reason + ": " + reply;
    };
    LlamaRuntime runtime(attempts);
    std::optional<LoadedModel> loaded;
    // Orvane ended during the search for devices: the first time that may have had another reason.
    auto loadAfter = [&](const char* mark) {
        Files::write(attempts, QByteArray(R"({"search for devices":")") + mark + "\"}");
        loaded.emplace("model", runtime.load(files, {.capacity = 1024, .threads = 2}, {}));
        return Files::read(attempts).value_or("").contains("llvmpipe");
    };
    EXPECT_FALSE(loadAfter("trying again"));
    ASSERT_TRUE(loadAfter("trying")) << "no software driver";
    // The reference for all that follows: its replies, and its state key, which tells where a
    // later model runs.
    LoadedModel onProcessor("model", LlamaRuntime().load(files, {.capacity = 1024, .threads = 2}, {}));
    EXPECT_EQ(ask(*loaded, 5), ask(onProcessor, 5));

    std::stop_source stop;
    std::thread person([&] {
        std::this_thread::sleep_for(50ms);
        stop.request_stop();
    });
    // EXPECT and not ASSERT, since leaving the test before join() would destroy a running thread
    // and end the program.
    EXPECT_TRUE(ask(*loaded, 100'000, stop.get_token()).startsWith("cancelled"));
    person.join();

    // Another program has taken the room there. The processor answers as long as that is so.
    loaded->prefix.clear();
    isFull = true;
    EXPECT_THROW(ask(*loaded, 5), Error);
    EXPECT_TRUE(loaded->model->isLost());
    loaded.emplace("model", runtime.load(files, {.capacity = 1024, .threads = 2}, {}));
    // Equal keys show that this load went to the processor, as isFull is still set.
    EXPECT_EQ(loaded->model->stateKey(), onProcessor.model->stateKey());
    EXPECT_EQ(ask(*loaded, 5), ask(onProcessor, 5));
    isFull = false;
    loaded.emplace("model", runtime.load(files, {.capacity = 1024, .threads = 2}, {}));
    // With room again the model must be back on the graphics device. If it were not, setting
    // isLost below would test nothing.
    ASSERT_NE(loaded->model->stateKey(), onProcessor.model->stateKey());

    isLost = true;
    EXPECT_THROW(ask(*loaded, 5), Error);
    EXPECT_TRUE(loaded->model->isLost());
    // Destroys the lost model first. With emplace() alone, load() would run as its argument while
    // the old model still existed.
    loaded.reset();
    // From now on the processor does it.
    loaded.emplace("model", runtime.load(files, {.capacity = 1024, .threads = 2}, {}));
    EXPECT_EQ(ask(*loaded, 5), ask(onProcessor, 5));
}

// The marks of attempts cannot be kept on a full disk.
TEST(GraphicsProcessor, isNotNeededForAnAnswer) {
    TemporaryFolder folder;
    // A plain file named like the folder in the path below, so nothing can be written beneath it.
    Files::write(folder.path("full"), "");
    ModelFiles files{.weights = TEST_MODELS "/plain.gguf", .weightsSha256 = "one"};
    LlamaRuntime runtime(folder.path("full/graphics.json"));
    EXPECT_TRUE(runtime.load(files, {.capacity = 1024, .threads = 2}, {}));
}
