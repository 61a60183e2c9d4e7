// Runs a small neural network for pictures on one thread of the processor.
//
//     NeuralNetwork network(file);
//     fill(network.input());
//     network.run();
//     float presence = network.output(1)[0];
#pragma once

#include <QByteArray>

#include <memory>
#include <span>
#include <vector>

struct xnn_runtime;

namespace orvane {

class NeuralNetwork {
public:
    // `file` holds a .tflite model. Throws an Error if it cannot be run.
    explicit NeuralNetwork(const QByteArray& file);
    ~NeuralNetwork();

    // Row by row, each point as red, green and blue from 0 to 1.
    std::span<float> input() { return std::span(m_input).first(m_inputSize); }
    void run();
    // In the order of the file.
    std::span<const float> output(size_t index) const { return m_outputs.at(index); }

private:
    class Builder;
    struct Runtime {
        void operator()(xnn_runtime* runtime) const;
    };

    // The library reads a little beyond the end.
    std::vector<float> m_input;
    size_t m_inputSize = 0;
    std::vector<std::vector<float>> m_outputs;
    // Kept because newer versions of the library read some weights in place instead of copying them.
    std::vector<std::vector<float>> m_weights;
    std::unique_ptr<xnn_runtime, Runtime> m_runtime;
};

} // namespace orvane
