// Reads a neural network from a .tflite file: its tensors, and the operators between them, in the order in which they run.
#pragma once

#include <QByteArray>

#include <span>
#include <vector>

namespace orvane {

class TFLiteFile {
public:
    // As the format numbers them.
    enum class Kind {
        add = 0,
        concatenation = 2,
        convolution = 3,
        depthwiseConvolution = 4,
        dequantize = 6,
        fullyConnected = 9,
        logistic = 14,
        maxPool = 17,
        reshape = 22,
        resizeBilinear = 23,
        pad = 34,
        mean = 40,
        prelu = 54,
    };
    enum class Activation { none = 0, relu = 1, reluTo1 = 2, relu6 = 3 };

    struct Tensor {
        std::vector<size_t> shape;
        // The values of a constant, with 16-bit floats expanded to 32 bits. Empty for a computed tensor.
        std::vector<float> numbers;
        std::vector<int> integers;

        size_t count() const;
    };
    struct Operator {
        Kind kind;
        std::vector<int> inputs, outputs;
        Activation activation = Activation::none;
        // True if padding keeps the output as large as the input. Otherwise the window makes it smaller.
        bool padsSame = false;
        uint32_t strideX = 1, strideY = 1, windowX = 1, windowY = 1, depthMultiplier = 1;
        bool alignsCorners = false, halfPixelCenters = false;
    };

    // Throws an Error if `file` holds no such network.
    explicit TFLiteFile(const QByteArray& file);

    std::vector<Tensor> tensors;
    std::vector<Operator> operators;
    std::vector<int> inputs, outputs;
};

} // namespace orvane
