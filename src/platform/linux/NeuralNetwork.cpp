/*
 * Runs a TFLite model with XNNPACK. The constructor lets a Builder translate the file's tensors
 * and operators into the library's graph, makes a runtime of it and binds that to buffers inside
 * the network. From then on run() reads the input buffer and fills the output buffers in place.
 * The runtime keeps the addresses of these buffers and of the weights, so none of them may be
 * resized or freed while it lives.
 */
#include "platform/linux/NeuralNetwork.h"

#include "base/Error.h"
#include "platform/linux/TFLiteFile.h"

#include <algorithm>
#include <limits>
#include <map>
#include <mutex>

#include <xnnpack.h>

namespace orvane {

using Kind = TFLiteFile::Kind;

static void require(xnn_status status) {
    if (status != xnn_status_success)
        throw Error("The model for hands cannot be run (" + QString::number(status) + ").");
}

void NeuralNetwork::Runtime::operator()(xnn_runtime* runtime) const { xnn_delete_runtime(runtime); }

// Describes the network to the library, operator by operator.
class NeuralNetwork::Builder {
public:
    // Must happen before any tensor is declared, because declare() takes a tensor that has numbers
    // for a constant.
    explicit Builder(const QByteArray& bytes) : m_file(bytes) {
        // Weights are stored in half precision. TFLiteFile has expanded them already, so they are only moved.
        for (const auto& step : m_file.operators) {
            if (step.kind == Kind::dequantize)
                tensor(step.outputs[0]).numbers = std::move(tensor(step.inputs[0]).numbers);
        }
    }

    void build(NeuralNetwork& network) {
        // Reserves ids for the external values: the input, and each output or part of one. Each is
        // a tensor of the file, so the number of tensors is enough.
        auto ends = uint32_t(m_file.tensors.size());
        xnn_subgraph_t graph = nullptr;
        require(xnn_create_subgraph(ends, 0, &graph));
        // The graph is needed only until the runtime exists. It is freed at the end of build(),
        // also when a step throws.
        std::unique_ptr<xnn_subgraph, decltype(&xnn_delete_subgraph)> owner(graph, xnn_delete_subgraph);
        m_graph = graph;

        int input = m_file.inputs.at(0);
        network.m_inputSize = tensor(input).count();
        // The library may read a little past the end of an input, so the buffer is longer than the
        // tensor. m_inputSize keeps the true count.
        network.m_input.resize(network.m_inputSize + XNN_EXTRA_BYTES);
        connect(input, network.m_input.data(), XNN_VALUE_FLAG_EXTERNAL_INPUT);
        for (int output : m_file.outputs) {
            auto& numbers = network.m_outputs.emplace_back(tensor(output).count());
            const auto* join = joinInto(output);
            if (!join) {
                connect(output, numbers.data(), XNN_VALUE_FLAG_EXTERNAL_OUTPUT);
                continue;
            }
            // The library cannot join tensors: each part is written where it belongs.
            auto* part = numbers.data();
            // Parts of 512 and 384 numbers start at 0 and 512. Laying them end to end equals the
            // join only if the dimensions before the joined one are 1.
            for (int piece : join->inputs) {
                connect(piece, part, XNN_VALUE_FLAG_EXTERNAL_OUTPUT);
                part += tensor(piece).count();
            }
        }
        // Comes after all connect() calls: id() then finds the external tensors, instead of
        // declaring them again as internal ones.
        for (const auto& step : m_file.operators) define(step);

        xnn_runtime_t runtime = nullptr;
        require(xnn_create_runtime(graph, &runtime));
        network.m_runtime.reset(runtime);
        require(xnn_setup_runtime(runtime, m_ends.size(), m_ends.data()));
        // The library uses the weights where they lie, without copying. Moving a vector keeps its
        // memory in place, so the runtime's pointers stay valid after the Builder is gone.
        for (auto& tensor : m_file.tensors) network.m_weights.push_back(std::move(tensor.numbers));
    }

private:
    // An index outside the file's list, negative ones included, throws.
    TFLiteFile::Tensor& tensor(int index) { return m_file.tensors.at(size_t(index)); }

    const TFLiteFile::Operator* joinInto(int output) const {
        for (const auto& step : m_file.operators) {
            if (step.kind == Kind::concatenation && step.outputs[0] == output) return &step;
        }
        return nullptr;
    }

    // A tensor with numbers becomes a constant. One without gets its content from the caller or
    // from an operator during a run.
    uint32_t declare(int index, const std::vector<size_t>& shape, uint32_t external, uint32_t flags) {
        const auto& numbers = tensor(index).numbers;
        uint32_t id = 0;
        require(xnn_define_tensor_value(m_graph, xnn_datatype_fp32, shape.size(), shape.data(),
                                        numbers.empty() ? nullptr : numbers.data(), external, flags, &id));
        m_ids[index] = id;
        return id;
    }

    void connect(int index, float* data, uint32_t flag) {
        // The next free place in m_ends serves as the external id, so the input gets 0 and the
        // outputs 1, 2 and so on.
        auto id = declare(index, tensor(index).shape, uint32_t(m_ends.size()), flag);
        m_ends.push_back({id, data});
    }

    // Declares an internal tensor at its first use, so several operators can share it.
    uint32_t id(int index) {
        auto known = m_ids.find(index);
        return known != m_ids.end() ? known->second
                                    : declare(index, tensor(index).shape, XNN_INVALID_VALUE_ID, 0);
    }

    // The tensor as one row: the library accepts no extra dimensions of size one.
    uint32_t row(int index) {
        // Shares m_ids with id(), so the first use decides the shape. Slopes of shape 1, 1, 32
        // become one row of 32 if they are first met here.
        auto known = m_ids.find(index);
        return known != m_ids.end() ? known->second
                                    : declare(index, {tensor(index).count()}, XNN_INVALID_VALUE_ID, 0);
    }

    void define(const TFLiteFile::Operator& step) {
        // Both are done already: the constructor moved the weights, and build() placed the parts.
        if (step.kind == Kind::dequantize || step.kind == Kind::concatenation) return;
        using Activation = TFLiteFile::Activation;
        constexpr float unlimited = std::numeric_limits<float>::infinity();
        // The library takes an activation as limits on the result: relu gives 0 to infinity, relu6
        // gives 0 to 6, and reluTo1 gives -1 to 1.
        float least = step.activation == Activation::none      ? -unlimited
                      : step.activation == Activation::reluTo1 ? -1
                                                               : 0;
        float most = step.activation == Activation::relu6     ? 6
                     : step.activation == Activation::reluTo1 ? 1
                                                              : unlimited;
        // With this flag the library works out the padding itself, which is why the explicit
        // paddings below are 0.
        uint32_t padding = step.padsSame ? XNN_FLAG_TENSORFLOW_SAME_PADDING : 0;
        uint32_t in = id(step.inputs[0]), out = id(step.outputs[0]);
        const auto& shape = tensor(step.inputs[0]).shape;

        switch (step.kind) {
        case Kind::convolution: {
            // The filter's shape is output channels, height, width, input channels. The library
            // wants height and width first, then the channels in and out.
            const auto& filter = tensor(step.inputs[1]).shape;
            return require(xnn_define_convolution_2d(m_graph, 0, 0, 0, 0, uint32_t(filter[1]),
                                                     uint32_t(filter[2]), step.strideY, step.strideX, 1, 1, 1,
                                                     filter[3], filter[0], least, most, in,
                                                     id(step.inputs[1]), id(step.inputs[2]), out, padding));
        }
        case Kind::depthwiseConvolution: {
            // Each input channel has filters of its own, so the channels come from the input's
            // last dimension, and the multiplier tells how many results each one gives.
            const auto& filter = tensor(step.inputs[1]).shape;
            return require(xnn_define_depthwise_convolution_2d(
                m_graph, 0, 0, 0, 0, uint32_t(filter[1]), uint32_t(filter[2]), step.strideY, step.strideX, 1,
                1, step.depthMultiplier, shape[3], least, most, in, id(step.inputs[1]), id(step.inputs[2]),
                out, padding));
        }
        case Kind::maxPool:
            return require(xnn_define_max_pooling_2d(m_graph, 0, 0, 0, 0, step.windowY, step.windowX,
                                                     step.strideY, step.strideX, 1, 1, least, most, in, out,
                                                     padding));
        case Kind::add:
            return require(xnn_define_add2(m_graph, least, most, in, id(step.inputs[1]), out, 0));
        case Kind::prelu:
            return require(xnn_define_prelu(m_graph, in, row(step.inputs[1]), out, 0));
        case Kind::logistic:
            return require(xnn_define_sigmoid(m_graph, in, out, 0));
        // Taken as the mean over height and width. The operator's list of axes is not read, so a
        // model must mean exactly these.
        case Kind::mean:
            return require(xnn_define_global_average_pooling_2d(m_graph, least, most, in, out, 0));
        case Kind::fullyConnected:
            return require(xnn_define_fully_connected(m_graph, least, most, in, id(step.inputs[1]),
                                                      id(step.inputs[2]), out, 0));
        case Kind::reshape: {
            // The wanted shape comes from the output tensor, not from the operator's second input.
            const auto& wanted = tensor(step.outputs[0]).shape;
            return require(xnn_define_static_reshape(m_graph, wanted.size(), wanted.data(), in, out, 0));
        }
        case Kind::pad: {
            std::vector<size_t> before, after;
            const auto& sizes = tensor(step.inputs[1]).integers;
            // The sizes come in pairs, one for each dimension: 0,0, 0,1, 0,1, 0,0 gives 0,0,0,0
            // before and 0,1,1,0 after.
            for (size_t i = 0; i + 1 < sizes.size(); i += 2) {
                before.push_back(size_t(sizes[i]));
                after.push_back(size_t(sizes[i + 1]));
            }
            return require(
                xnn_define_static_constant_pad(m_graph, before.data(), after.data(), 0, in, out, 0));
        }
        case Kind::resizeBilinear: {
            const auto& wanted = tensor(step.outputs[0]).shape;
            // Aligned corners win over half pixel centres, which are the library's default. With
            // neither, the older TensorFlow rule applies.
            uint32_t flags = step.alignsCorners      ? XNN_FLAG_ALIGN_CORNERS
                             : step.halfPixelCenters ? 0
                                                     : XNN_FLAG_TENSORFLOW_LEGACY_MODE;
            return require(
                xnn_define_static_resize_bilinear_2d(m_graph, wanted[1], wanted[2], in, out, flags));
        }
        default:
            // Thrown while the model is being loaded, so an unknown operator never shows up in the
            // middle of a run.
            throw Error("The model for hands needs an operator that is not known.");
        }
    }

    // build() moves the weights out of it, so a Builder can build only once.
    TFLiteFile m_file;
    xnn_subgraph_t m_graph = nullptr;
    std::map<int, uint32_t> m_ids;
    std::vector<xnn_external_value> m_ends;
};

NeuralNetwork::NeuralNetwork(const QByteArray& file) {
    static std::once_flag once;
    // If this throws, the flag stays unset and the next network tries again.
    std::call_once(once, [] { require(xnn_initialize(nullptr)); });
    Builder(file).build(*this);
    // The first run is slow, so it happens before the first picture.
    run();
}

NeuralNetwork::~NeuralNetwork() = default;

void NeuralNetwork::run() { require(xnn_invoke_runtime(m_runtime.get())); }

} // namespace orvane
