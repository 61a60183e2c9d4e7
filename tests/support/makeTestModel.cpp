// Writes a model with a real architecture and a real vocabulary, for tests and benchmarks of the whole runtime. Small
// models have random weights. Models of real size have none: their files are sparse, take no room on the disk, and run as
// slowly as the models that people use.
//
//     make-test-model plain|window|recurrent|eyes|qwen-4b|gemma-e4b FILE
#include <llama-cpp.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <random>
#include <string>
#include <vector>

// One kind of model that can be asked for by name. The keys in numbers leave out the architecture:
// main puts it before each, so block_count becomes qwen3.block_count. A number given here wins
// over main's default for the same key. If repeated is above 0, the model takes the hollow path
// and gets no values.
struct Kind {
    const char* vocabulary;
    const char* architecture;
    std::map<std::string, uint32_t> numbers;
    // Replaces the vocabulary's own template.
    const char* chatTemplate = nullptr;
    // For models of real size: how often the layers above are repeated.
    int repeated = 0;
};

// The small kinds name no embedding_length or feed_forward_length, so they get 256 and 512 from
// main. The two of real size bring their own, and list only as many layers as it takes to have one
// of each sort: 4 layers repeated 8 times make 32 for qwen-4b, 6 repeated 7 times make 42 for
// gemma-e4b. So block_count there must span whole rounds of the layer pattern.
static const std::map<std::string, Kind> kinds{
    // Every layer sees all tokens.
    {"plain",
     {"qwen35",
      "qwen3",
      {{"block_count", 4},
       {"attention.head_count", 4},
       {"attention.head_count_kv", 2},
       {"attention.key_length", 64},
       {"attention.value_length", 64}}}},
    // Most layers see only the last tokens, as in Gemma.
    {"window",
     {"gemma-4",
      "gemma4",
      {{"block_count", 5},
       {"attention.head_count", 4},
       {"attention.head_count_kv", 2},
       {"attention.key_length", 64},
       {"attention.value_length", 64},
       {"attention.key_length_swa", 64},
       {"attention.value_length_swa", 64},
       {"attention.sliding_window", 64},
       {"attention.shared_kv_layers", 0},
       {"attention.sliding_window_pattern", 5},
       {"embedding_length_per_layer_input", 0},
       {"rope.dimension_count", 64},
       {"rope.dimension_count_swa", 64},
       {"expert_count", 0},
       {"expert_used_count", 0}}}},
    // Most layers keep a running state, as in Qwen 3.5.
    {"recurrent",
     {"qwen35",
      "qwen35",
      {{"block_count", 4},
       {"attention.head_count", 4},
       {"attention.head_count_kv", 2},
       {"attention.key_length", 64},
       {"attention.value_length", 64},
       {"full_attention_interval", 4},
       {"ssm.inner_size", 256},
       {"ssm.state_size", 64},
       {"ssm.conv_kernel", 4},
       {"ssm.time_step_rank", 4},
       {"ssm.group_count", 2}},
      "Qwen3.5-4B.jinja"}},
    {"qwen-4b",
     {"qwen35",
      "qwen35",
      {{"block_count", 4},
       {"embedding_length", 2560},
       {"feed_forward_length", 9216},
       {"attention.head_count", 16},
       {"attention.head_count_kv", 4},
       {"attention.key_length", 256},
       {"attention.value_length", 256},
       {"full_attention_interval", 4},
       {"ssm.inner_size", 4096},
       {"ssm.state_size", 128},
       {"ssm.conv_kernel", 4},
       {"ssm.time_step_rank", 32},
       {"ssm.group_count", 16}},
      "Qwen3.5-4B.jinja",
      8}},
    {"gemma-e4b",
     {"gemma-4",
      "gemma4",
      {{"block_count", 6},
       {"embedding_length", 2560},
       {"feed_forward_length", 10240},
       {"attention.head_count", 8},
       {"attention.head_count_kv", 2},
       {"attention.key_length", 512},
       {"attention.value_length", 512},
       {"attention.key_length_swa", 256},
       {"attention.value_length_swa", 256},
       {"attention.sliding_window", 512},
       {"attention.shared_kv_layers", 0},
       {"embedding_length_per_layer_input", 256},
       {"rope.dimension_count", 512},
       {"rope.dimension_count_swa", 256},
       {"expert_count", 0},
       {"expert_used_count", 0}},
      nullptr,
      7}},
};

// How strongly words influence each other. In Gemma's architecture only the weights decide this.
static float attention = 1.4f;

// Random values as large as in a trained model, the same each time, kept until the file is written.
static std::vector<float>& valuesOf(const std::string& name, size_t count) {
    // Lives until the program ends, because the gguf contexts keep only pointers to these values.
    // A map does not move its entries when others are added, so pointers handed out earlier stay
    // good.
    static std::map<std::string, std::vector<float>> all;
    // The count matters only the first time a name comes. Later calls get the same values back,
    // whatever count they pass.
    auto [place, isNew] = all.try_emplace(name, count);
    if (!isNew) return place->second;
    auto named = [&](const char* part) { return name.find(part) != std::string::npos; };
    // The order of these tests matters: attn_q_norm also contains "norm" and would get 1 if that
    // were asked first. Scales are spread around 1 so that they keep the size of what passes
    // through them, and other weights around 0.
    float middle = named("q_norm") || named("k_norm") ? attention
                   : named("norm") || named("ln")     ? 1.0f
                                                      : 0.0f;
    // The seed comes from the name alone, so a tensor's values do not depend on the order in which
    // the runtime asks for tensors.
    std::mt19937 random(uint32_t(std::hash<std::string>()(name)));
    // A single word counts little against the text before it.
    std::normal_distribution<float> value(middle, named("token_embd") ? 0.002f : 0.08f);
    for (float& entry : place->second) entry = value(random);
    return place->second;
}

// The runtime calls this for each tensor that the architecture needs, to get its values.
static void fill(ggml_tensor* tensor, void* context) {
    // The context is the file that main is going to write. The runtime's tensor and the file get
    // the same values, so the file can be written as soon as the model is made.
    auto file = static_cast<gguf_context*>(context);
    auto& values = valuesOf(tensor->name, size_t(ggml_nelements(tensor)));
    // The values are floats, so this needs a tensor of 32-bit floats: only then is its size in
    // bytes that of the vector.
    ggml_backend_tensor_set(tensor, values.data(), 0, ggml_nbytes(tensor));
    // gguf takes each name only once. A tensor that comes again under the same name still gets its
    // values above, but no second entry.
    if (gguf_find_tensor(file, tensor->name) >= 0) return;
    gguf_add_tensor(file, tensor);
    gguf_set_tensor_data(file, tensor->name, values.data());
}

// Used in place of fill for models of real size. It copies the description of the tensor, with its
// name, type and shape, and sets no values. writeHollow can then rename and resize the copies
// without touching the model.
static void note(ggml_tensor* tensor, void* tensors) {
    static_cast<std::vector<ggml_tensor>*>(tensors)->push_back(*tensor);
}

// Writes a file as long as a real model, in which all weights are a hole.
static bool writeHollow(gguf_context* file, const Kind& kind, std::vector<ggml_tensor> tensors,
                        const char* path) {
    // The layers of the small model, from the table. The file itself already says the repeated
    // number, so it cannot be asked here.
    int layers = int(kind.numbers.at("block_count"));
    // Takes the tensor by value, so each repeated layer starts from the same description and gets
    // its own name.
    auto add = [&](ggml_tensor tensor, const std::string& name) {
        ggml_set_name(&tensor, name.c_str());
        // These tensors have one part for each layer.
        if (name.starts_with("per_layer_token_embd")) tensor.ne[0] *= kind.repeated;
        // Sizes are changed before the tensor is added, since gguf copies the description. With
        // 256 numbers for each of 6 layers a side is 1536 long, and times 7 it is 10752, enough
        // for 42 layers.
        if (name.starts_with("per_layer_model_proj")) tensor.ne[1] *= kind.repeated;
        gguf_add_tensor(file, &tensor);
        // These quantized types pack 256 values of a row into one block, so a row must divide
        // evenly: 2560 makes 10 blocks. Vectors and rows of other lengths keep the type they have.
        bool isMatrix = tensor.ne[1] > 1 && tensor.ne[0] % 256 == 0;
        if (isMatrix)
            gguf_set_tensor_type(file, name.c_str(),
                                 name == "token_embd.weight" ? GGML_TYPE_Q6_K : GGML_TYPE_Q4_K);
    };
    for (const auto& tensor : tensors) {
        std::string name = tensor.name;
        // Passes over a tensor that was noted twice. This works for layers too, because the first
        // copy of a layer keeps its old name.
        if (gguf_find_tensor(file, tensor.name) >= 0) continue;
        if (!name.starts_with("blk.")) {
            add(tensor, name);
            continue;
        }
        // In "blk.3.attn_q.weight" the number starts at 4 and the next dot is at 5, so the layer
        // is 3 and the rest, with its dot, is ".attn_q.weight".
        size_t end = name.find('.', 4);
        int layer = std::stoi(name.substr(4, end - 4));
        // Copies lie a whole group apart: with 4 layers repeated 8 times, layer 3 becomes 3, 7, 11
        // and so on up to 31. Each copy so lands on a layer of the same sort as the one it came
        // from.
        for (int i = 0; i < kind.repeated; ++i)
            add(tensor, "blk." + std::to_string(layer + i * layers) + name.substr(end));
    }
    // Writes only the header, the keys and the descriptions of the tensors. The values would
    // follow them.
    if (!gguf_write_to_file(file, path, true)) return false;
    // Offsets grow in the order of adding, so the last tensor marks the end of the data. Its
    // offset counts from the end of the header, which is why the header's size is added.
    auto last = gguf_get_n_tensors(file) - 1;
    auto size =
        gguf_get_meta_size(file) + gguf_get_tensor_offset(file, last) + gguf_get_tensor_size(file, last);
    // Growing a file writes no values; the new part reads as zeros. A failure here throws and does
    // not return false.
    std::filesystem::resize_file(path, size + 32);
    return true;
}

// Lets the plain model read pictures of 64 by 64 points, each as four words.
static bool writeEyes(const char* path) {
    // 64 points in patches of 8 make 8 by 8, so 64 patches, and four words mean that 16 patches
    // are joined into each. The 256 must equal the embedding_length that main gives the plain
    // model, or the words would not fit into its text.
    constexpr int size = 64, patch = 8, width = 64, inner = 128, words = 256;
    gguf_context* file = gguf_init_empty();
    gguf_set_val_str(file, "general.architecture", "clip");
    gguf_set_val_bool(file, "clip.has_vision_encoder", true);
    gguf_set_val_bool(file, "clip.use_gelu", true);
    gguf_set_val_str(file, "clip.projector_type", "gemma3");
    for (auto [name, number] : std::map<std::string, uint32_t>{{"image_size", size},
                                                               {"patch_size", patch},
                                                               {"embedding_length", width},
                                                               {"feed_forward_length", inner},
                                                               {"block_count", 2},
                                                               {"projection_dim", words},
                                                               {"attention.head_count", 2}}) {
        gguf_set_val_u32(file, ("clip.vision." + name).c_str(), number);
    }
    gguf_set_val_f32(file, "clip.vision.attention.layer_norm_epsilon", 1e-6f);
    // Used as both mean and deviation for the three colours, this moves values from 0 to 1 into -1
    // to 1: (0 - 0.5) / 0.5 is -1 and (1 - 0.5) / 0.5 is 1.
    float half[] = {0.5f, 0.5f, 0.5f};
    gguf_set_arr_data(file, "clip.vision.image_mean", GGUF_TYPE_FLOAT32, half, 3);
    gguf_set_arr_data(file, "clip.vision.image_std", GGUF_TYPE_FLOAT32, half, 3);

    // Holds only descriptions, as no_alloc says. The values stay in valuesOf.
    ggml_context* context = ggml_init({.mem_size = 1 << 20, .mem_buffer = nullptr, .no_alloc = true});
    auto add = [&](const std::string& name, std::vector<int64_t> shape) {
        ggml_tensor* tensor = ggml_new_tensor(context, GGML_TYPE_F32, int(shape.size()), shape.data());
        ggml_set_name(tensor, name.c_str());
        gguf_add_tensor(file, tensor);
        gguf_set_tensor_data(file, name.c_str(), valuesOf(name, size_t(ggml_nelements(tensor))).data());
    };
    // The side that a layer reads comes first in the shape, and the bias has one value for each
    // output: ffn_up is 64 by 128 with a bias of 128.
    auto addLayer = [&](const std::string& name, int64_t from, int64_t to) {
        add(name + ".weight", {from, to});
        add(name + ".bias", {to});
    };
    add("v.patch_embd.weight", {patch, patch, 3, width});
    add("v.patch_embd.bias", {width});
    // One position for each patch. This is worked out from left to right: 64 / 8 is 8, times 64 is
    // 512, and 512 / 8 is 64.
    add("v.position_embd.weight", {width, size / patch * size / patch});
    for (std::string block : {"v.blk.0.", "v.blk.1."}) {
        for (const char* part : {"attn_q", "attn_k", "attn_v", "attn_out"})
            addLayer(block + part, width, width);
        addLayer(block + "ffn_up", width, inner);
        addLayer(block + "ffn_down", inner, width);
        for (const char* norm : {"ln1.weight", "ln1.bias", "ln2.weight", "ln2.bias"})
            add(block + norm, {width});
    }
    add("v.post_ln.weight", {width});
    add("v.post_ln.bias", {width});
    add("mm.soft_emb_norm.weight", {width});
    // Here the output side comes first, the other way round than in addLayer.
    add("mm.input_projection.weight", {words, width});
    return gguf_write_to_file(file, path, false);
}

// Returns 0 when the model is written, 1 when making or writing it failed, and 2 when the
// arguments name no known kind. The eyes need neither vocabulary nor backends, so they are done
// before either is loaded.
int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("eyes")) return writeEyes(argv[2]) ? 0 : 1;
    auto found = argc == 3 ? kinds.find(argv[1]) : kinds.end();
    if (found == kinds.end()) {
        std::fprintf(stderr, "make-test-model plain|window|recurrent|eyes|qwen-4b|gemma-e4b FILE\n");
        return 2;
    }
    const Kind& kind = found->second;
    // Must come before the first call of valuesOf, which keeps what it made. Gemma's middle
    // becomes 1.4 / 3, about 0.47.
    if (kind.architecture == std::string("gemma4")) attention /= 3;
    llama_log_set(
        [](ggml_log_level level, const char* text, void*) {
            if (level == GGML_LOG_LEVEL_ERROR) std::fputs(text, stderr);
        },
        nullptr);
    ggml_backend_load_all_from_path(MODEL_RUNTIME_BACKENDS);

    auto vocabulary = std::string(MODEL_RUNTIME_VOCABULARIES "/ggml-vocab-") + kind.vocabulary + ".gguf";
    gguf_context* file = gguf_init_from_file(vocabulary.c_str(), {.no_alloc = true, .ctx = nullptr});
    auto key = [&](const std::string& name) { return std::string(kind.architecture) + "." + name; };
    gguf_set_val_str(file, "general.architecture", kind.architecture);
    gguf_set_val_u32(file, key("context_length").c_str(), 32768);
    // These are defaults. The loop over the kind's numbers comes later and replaces them, so
    // qwen-4b ends up with 2560.
    gguf_set_val_u32(file, key("embedding_length").c_str(), 256);
    gguf_set_val_u32(file, key("feed_forward_length").c_str(), 512);
    gguf_set_val_f32(file, key("attention.layer_norm_rms_epsilon").c_str(), 1e-6f);
    if (kind.chatTemplate) {
        std::ifstream text(std::string(MODEL_RUNTIME_VOCABULARIES "/") + kind.chatTemplate);
        std::string whole((std::istreambuf_iterator<char>(text)), {});
        gguf_set_val_str(file, "tokenizer.chat_template", whole.c_str());
    }
    int32_t sections[] = {8, 12, 12, 0};
    gguf_set_arr_data(file, key("rope.dimension_sections").c_str(), GGUF_TYPE_INT32, sections, 4);
    for (const auto& [name, number] : kind.numbers) gguf_set_val_u32(file, key(name).c_str(), number);

    // One layer in six sees everything.
    auto setWindows = [&](int layers) {
        std::vector<int8_t> hasWindow;
        // Layers 5, 11, 17 and so on have no window. The list holds bytes because gguf stores a
        // bool as one byte and a vector of bool has no plain array to point to.
        for (int layer = 0; layer < layers; ++layer) hasWindow.push_back(layer % 6 != 5);
        if (kind.architecture == std::string("gemma4"))
            gguf_set_arr_data(file, key("attention.sliding_window_pattern").c_str(), GGUF_TYPE_BOOL,
                              hasWindow.data(), hasWindow.size());
    };
    if (kind.repeated > 0) {
        int layers = int(kind.numbers.at("block_count"));
        // The list has one entry for each layer, so it must always change together with
        // block_count: 6 entries while the small model is made, 42 in the file.
        setWindows(layers);
        std::vector<ggml_tensor> tensors;
        auto oneOfEach = gguf_init_empty();
        // A copy of the keys, so that the numbers set in the file below do not reach the small
        // model.
        gguf_set_kv(oneOfEach, file);
        // The memory of these tensors is never touched.
        llama_model_ptr model(
            llama_model_init_from_user(oneOfEach, note, &tensors, llama_model_default_params()));
        setWindows(layers * kind.repeated);
        gguf_set_val_u32(file, key("block_count").c_str(), uint32_t(layers * kind.repeated));
        return model && writeHollow(file, kind, std::move(tensors), argv[2]) ? 0 : 1;
    }

    // The runtime reads the keys from a copy, because fill adds tensors to the file during this
    // very call.
    auto needs = gguf_init_empty();
    gguf_set_kv(needs, file);
    llama_model_ptr model(llama_model_init_from_user(needs, fill, file, llama_model_default_params()));
    // Both steps write beside the path that was asked for, so a model appears there only when it
    // is finished.
    std::string path = argv[2], whole = path + ".whole", made = path + ".made";
    if (!model || !gguf_write_to_file(file, whole.c_str(), false)) return 1;

    // Quantized like real models, so that the same fast code runs.
    auto quantized = llama_model_quantize_default_params();
    quantized.ftype = LLAMA_FTYPE_MOSTLY_Q4_K_M;
    if (llama_model_quantize(whole.c_str(), made.c_str(), &quantized) != 0) return 1;
    std::filesystem::remove(whole);
    std::filesystem::rename(made, path);
}
