// make-speech-model FILE: writes a speech model with the real format, but small and with random weights. It hears
// everything as the word "w1000", said within one second; "w2000" is nearly as likely. After a prompt of ten words it
// repeats the word without end.
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <random>
#include <string>
#include <vector>

// Like the smallest real model, except for the width.
static constexpr int32_t words = 51865, soundContext = 1500, width = 64, heads = 1, layers = 4,
                         textContext = 448, pitches = 80;

// Writes numbers, texts and tensors one after the other into a binary file, in the order of the
// calls, so `main` decides the layout. Most weights are random. `decide` then overwrites a few of
// them in the decoder's embeddings, and these steer the reply.
class ModelFile {
public:
    explicit ModelFile(const char* path) : m_file(path, std::ios::binary) {}

    // Numbers are written as they lie in memory, in the byte order of this computer.
    void add(int32_t number) { m_file.write(reinterpret_cast<const char*>(&number), sizeof number); }
    void add(const std::string& text) { m_file.write(text.data(), std::streamsize(text.size())); }
    void add(const std::vector<float>& values) {
        m_file.write(reinterpret_cast<const char*>(values.data()),
                     std::streamsize(values.size() * sizeof(float)));
    }
    std::vector<float> random(size_t count, float middle, float spread) {
        std::normal_distribution<float> value(middle, spread);
        std::vector<float> values(count);
        for (float& one : values) one = value(m_random);
        return values;
    }

    // The last dimension comes first, as in the runtime.
    void addTensor(const std::string& name, std::vector<int32_t> shape) {
        // The lengths stand before the name and the values, so that a reader knows how much
        // follows.
        add(int32_t(shape.size()));
        add(int32_t(name.size()));
        add(0);
        size_t count = 1;
        for (auto length : shape) {
            add(length);
            count *= size_t(length);
        }
        add(name);
        // The weights of a norm scale values, so they lie around 1, as in "decoder.ln.weight". Its
        // bias and everything else lie around 0.
        bool isNorm = name.find("ln") != std::string::npos && name.ends_with("weight");
        auto values = random(count, isNorm ? 1 : 0, 0.08f);
        decide(name, values);
        add(values);
    }
    void addLayer(const std::string& name, int32_t from, int32_t to, bool hasBias = true) {
        addTensor(name + ".weight", {from, to});
        if (hasBias) addTensor(name + ".bias", {to});
    }
    void addNorm(const std::string& name) {
        addTensor(name + ".weight", {width});
        addTensor(name + ".bias", {width});
    }
    // A norm and four square layers, of which the key alone has no bias.
    void addAttention(const std::string& name) {
        addNorm(name + "_ln");
        for (auto* part : {".query", ".key", ".value", ".out"})
            addLayer(name + part, width, width, part != std::string(".key"));
    }

    // A stream that failed once stays failed, so this one check at the end covers opening and all
    // writes.
    bool isWhole() { return bool(m_file.flush()); }

private:
    // Each place in a reply has its own dimension and its own token: a time, the word, the time at which it ended, and the
    // end.
    static void decide(const std::string& name, std::vector<float>& values) {
        constexpr size_t word = 1000, end = 50257, begin = 50364, oneSecond = begin + 50, firstPlace = 2;
        if (name == "decoder.positional_embedding") {
            // The 100 drowns the random weights, so the place alone decides the reply. Dimensions
            // repeat after 64 places: 66 shares dimension 2 with place 2.
            for (size_t place = 0; place < textContext; ++place) values[place * width + place % width] = 100;
        } else if (name == "decoder.token_embedding.weight") {
            size_t place = firstPlace;
            // Dimensions 2 to 5 go to the beginning, the word, the second and the end, in this
            // order. Each token is likeliest at the place whose dimension it shares.
            for (size_t token : {begin, word, oneSecond, end}) values[token * width + place++] = 2;
            // Token 2000 shares dimension 3 with the word, but with 0.75 instead of 2, so it comes
            // second there.
            values[2 * word * width + firstPlace + 1] = 0.75f;
            // At places 10 to 47 the word is likeliest each time, so a reply that begins after a
            // long prompt never gets to the end token.
            for (place = 10; place < 48; ++place) values[word * width + place] = 2;
        }
    }

    std::ofstream m_file;
    // A fixed seed, so each run draws the same weights.
    std::mt19937 m_random{7};
};

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "make-speech-model FILE\n");
        return 2;
    }
    ModelFile file(argv[1]);
    file.add(0x67676d6c);
    // Width, heads and layers come twice, once for the sound and once for the text.
    for (auto number :
         {words, soundContext, width, heads, layers, textContext, width, heads, layers, pitches, 0})
        file.add(number);
    // Fewer than the 51865 tokens of the model: the last 1608 get no text here, among them the end
    // and the times that `decide` uses.
    constexpr int32_t frequencies = 201, plainWords = 50257;
    file.add(pitches);
    file.add(frequencies);
    file.add(file.random(size_t(pitches) * frequencies, 0.01f, 0.002f));
    file.add(plainWords);
    // Each word begins with a space, which counts in its length: " w1000" has 6 bytes.
    for (int i = 0; i < plainWords; ++i) {
        auto word = " w" + std::to_string(i);
        file.add(int32_t(word.size()));
        file.add(word);
    }

    file.addTensor("encoder.positional_embedding", {width, soundContext});
    file.addTensor("encoder.conv1.weight", {3, pitches, width});
    file.addTensor("encoder.conv1.bias", {1, width});
    file.addTensor("encoder.conv2.weight", {3, width, width});
    file.addTensor("encoder.conv2.bias", {1, width});
    file.addNorm("encoder.ln_post");
    file.addTensor("decoder.positional_embedding", {width, textContext});
    file.addTensor("decoder.token_embedding.weight", {width, words});
    file.addNorm("decoder.ln");
    for (std::string side : {"encoder", "decoder"}) {
        for (int i = 0; i < layers; ++i) {
            auto block = side + ".blocks." + std::to_string(i) + ".";
            file.addAttention(block + "attn");
            // Only the decoder also attends to the sound.
            if (side == "decoder") file.addAttention(block + "cross_attn");
            file.addNorm(block + "mlp_ln");
            // Widens 64 values to 256, and the next layer brings them back to 64.
            file.addLayer(block + "mlp.0", width, 4 * width);
            file.addLayer(block + "mlp.2", 4 * width, width);
        }
    }
    // A file that could not be written whole gives 1, and a wrong call gives 2, so a build can
    // stop at either.
    return file.isWhole() ? 0 : 1;
}
