#include "inference/llama/RuntimeLog.h"

#include <ggml-cpp.h>

#include <QDir>
#include <QLibrary>

#include <gtest/gtest.h>

#include <random>

using namespace orvane;

// Compares the runtime's optional kernels (setup/model-runtime-kernels.patch) with plain arithmetic on the same weights. The
// runtime has a variant of its kernels for each kind of processor. The test runs all that this processor can run.

namespace {

// A variant of the kernels, loaded directly. The runtime's own list keeps only the variant that it chose for the models.
struct Variant {
    QString name;
    ggml_backend_reg_t registry;

    ggml_backend_dev_t device() const { return ggml_backend_reg_dev_get(registry, 0); }
    template <class Function>
    Function function(const char* name) const {
        return Function(ggml_backend_reg_get_proc_address(registry, name));
    }
    bool hasOurKernels() const {
        auto feature = function<ggml_backend_get_features_t>("ggml_backend_get_features")(registry);
        while (feature->name && feature->name != std::string_view("Q4_K_COLUMNS")) ++feature;
        return feature->name;
    }
    // Weights in these buffers have their columns interleaved.
    ggml_backend_buffer_type_t interleaved() const {
        auto buffers =
            function<ggml_backend_dev_get_extra_bufts_t>("ggml_backend_dev_get_extra_bufts")(device());
        while (*buffers && ggml_backend_buft_name(*buffers) != std::string_view("CPU_REPACK")) ++buffers;
        return *buffers;
    }
};

std::vector<Variant> variantsWithOurKernels() {
    std::vector<Variant> variants;
    for (auto& file : QDir(MODEL_RUNTIME_BACKENDS).entryInfoList({"libggml-cpu-*.so"})) {
        QLibrary library(file.filePath());
        auto score = reinterpret_cast<int (*)()>(library.resolve("ggml_backend_score"));
        auto start = reinterpret_cast<ggml_backend_reg_t (*)()>(library.resolve("ggml_backend_init"));
        if (!score || !start || score() == 0) continue;
        Variant variant{file.baseName(), start()};
        if (variant.hasOurKernels()) variants.push_back(variant);
    }
    return variants;
}

struct Shape {
    ggml_type type;
    int columns, rows;
};

// Numbers in a row or column: three blocks of weights.
constexpr int length = 768;

struct Factors {
    explicit Factors(const Shape& shape)
        : columns(size_t(length * shape.columns)), rows(size_t(length * shape.rows)) {
        std::mt19937 random(1);
        // Every fourth column and every third row has one value throughout. Together they have the largest possible sums.
        std::normal_distribution<float> weight(0, 0.1f);
        for (size_t i = 0; i < columns.size(); ++i)
            columns[i] = i / size_t(length) % 4 == 3 ? 0.3f : weight(random);
        packed.resize(ggml_row_size(shape.type, length) * size_t(shape.columns));
        ggml_quantize_chunk(shape.type, columns.data(), packed.data(), 0, shape.columns, length, nullptr);
        ggml_get_type_traits(shape.type)->to_float(packed.data(), columns.data(), int64_t(columns.size()));

        // The runtime divides the largest of each 256 numbers in a row into 127 steps, and rounds all to such steps. These
        // numbers are whole steps already, so a result may differ only by the rounding of sums.
        std::uniform_int_distribution<int> step(-127, 127);
        for (size_t i = 0; i < rows.size(); ++i) {
            size_t row = i / size_t(length);
            int steps = i % 256 == 0 || row % 3 == 2 ? 127 : step(random);
            rows[i] = std::ldexp(float(row % 2 ? steps : -steps), int(i / 256 % 3));
        }
    }

    // The sum of the products, and how large it would be if none were negative.
    std::pair<double, double> sum(int row, int column) const {
        double sum = 0, size = 0;
        for (int i = 0; i < length; ++i) {
            double product = double(columns[size_t(column * length + i)]) * rows[size_t(row * length + i)];
            sum += product;
            size += std::abs(product);
        }
        return {sum, size};
    }

    std::vector<float> columns, rows;
    std::vector<char> packed;
};

std::vector<float> multiply(const Variant& variant, const Shape& shape, const Factors& factors) {
    ggml_backend_ptr backend(ggml_backend_dev_init(variant.device(), nullptr));
    auto context = [] { return ggml_context_ptr(ggml_init({1 << 20, nullptr, true})); };
    auto weights = context(), others = context();
    auto columns = ggml_new_tensor_2d(weights.get(), shape.type, length, shape.columns);
    auto rows = ggml_new_tensor_2d(others.get(), GGML_TYPE_F32, length, shape.rows);
    auto product = ggml_mul_mat(others.get(), columns, rows);
    auto graph = ggml_new_graph(others.get());
    ggml_build_forward_expand(graph, product);

    auto plain = ggml_backend_dev_buffer_type(variant.device());
    auto place = shape.type == GGML_TYPE_Q4_K ? variant.interleaved() : plain;
    ggml_backend_buffer_ptr weightsMemory(ggml_backend_alloc_ctx_tensors_from_buft(weights.get(), place));
    ggml_backend_buffer_ptr othersMemory(ggml_backend_alloc_ctx_tensors_from_buft(others.get(), plain));
    ggml_backend_tensor_set(columns, factors.packed.data(), 0, factors.packed.size());
    ggml_backend_tensor_set(rows, factors.rows.data(), 0, ggml_nbytes(rows));
    ggml_backend_graph_compute(backend.get(), graph);
    std::vector<float> result(size_t(ggml_nelements(product)));
    ggml_backend_tensor_get(product, result.data(), 0, ggml_nbytes(product));
    return result;
}

} // namespace

TEST(Kernels, multiplyAsPlainArithmeticDoes) {
    RuntimeLog::listen();
    auto variants = variantsWithOurKernels();
    if (variants.empty())
        GTEST_SKIP() << "The model runtime was built without them, or they do not suit this processor.";

    std::vector<Shape> shapes;
    for (int rows : {1, 2, 3, 4, 5, 7, 17, 35}) {
        // Interleaved columns come in groups of eight.
        for (int columns : {8, 16, 24, 200}) shapes.push_back({GGML_TYPE_Q4_K, columns, rows});
        for (int columns : {1, 2, 3, 131}) shapes.push_back({GGML_TYPE_Q6_K, columns, rows});
    }
    for (auto& shape : shapes) {
        Factors factors(shape);
        for (auto& variant : variants) {
            auto result = multiply(variant, shape, factors);
            for (int i = 0; i < shape.rows * shape.columns; ++i) {
                int row = i / shape.columns, column = i % shape.columns;
                auto [sum, size] = factors.sum(row, column);
                ASSERT_NEAR(result[size_t(i)], sum, size * 2e-6)
                    << variant.name.toStdString() << ", " << ggml_type_name(shape.type) << ", row " << row
                    << " of " << shape.rows << ", column " << column << " of " << shape.columns;
            }
        }
    }
}
