/*
 * Unpacks a .tflite file, a FlatBuffer, into plain vectors. Table finds fields by their number and
 * checks each read against the file's size; the constructor walks from the root to the first graph
 * and copies its tensors and operators. Operators name their tensors by index, so the order of the
 * lists has to stay as it is in the file.
 */
#include "platform/linux/TFLiteFile.h"

#include "base/Error.h"

#include <cstring>
#include <functional>
#include <numeric>

#include <qfloat16.h>

namespace orvane {

namespace {

// The format is a tree of tables. Each table points to a list of its fields' offsets, which lacks fields with default values.
class Table {
public:
    // Only a view: the file's bytes must outlive every Table. What bytes() and values() return is
    // copied.
    Table(QByteArrayView file, size_t at) : m_file(file), m_at(at) {}

    static Table root(QByteArrayView file) { return Table(file, 0).follow(0); }

    template <class T>
    T value(int field, T usual) const {
        auto at = place(field);
        return at ? read<T>(at) : usual;
    }
    Table table(int field) const { return follow(required(field)); }
    bool has(int field) const { return place(field) != 0; }

    template <class T>
    std::vector<T> values(int field) const {
        std::vector<T> all;
        each(field, sizeof(T), [&](size_t at) { all.push_back(read<T>(at)); });
        return all;
    }
    std::vector<Table> tables(int field) const {
        std::vector<Table> all;
        each(field, 4, [&](size_t at) { all.push_back(follow(at)); });
        return all;
    }
    QByteArray bytes(int field) const {
        if (!has(field)) return {};
        auto start = follow(place(field)).m_at;
        auto size = read<uint32_t>(start);
        if (start + 4 + size > size_t(m_file.size())) fail();
        return m_file.sliced(qsizetype(start) + 4, size).toByteArray();
    }

private:
    [[noreturn]] static void fail() { throw Error("This is no model that Orvane can read."); }

    template <class T>
    T read(size_t at) const {
        if (at + sizeof(T) > size_t(m_file.size())) fail();
        T value;
        // Copied because the position need not be aligned for T.
        std::memcpy(&value, m_file.data() + at, sizeof value);
        return value;
    }
    Table follow(size_t at) const { return {m_file, at + read<uint32_t>(at)}; }
    // Returns the field's position, or 0 if it is absent. For a table at 100 that starts with 20,
    // the list is at 80. Field 2 has its entry at 8, so a list of 8 bytes lacks it; in a longer
    // one, an entry of 12 at 88 puts the field at 112.
    size_t place(int field) const {
        size_t list = m_at - size_t(read<int32_t>(m_at));
        size_t entry = 4 + size_t(field) * 2;
        if (entry >= read<uint16_t>(list)) return 0;
        auto offset = read<uint16_t>(list + entry);
        return offset ? m_at + offset : 0;
    }
    size_t required(int field) const {
        auto at = place(field);
        if (!at) fail();
        return at;
    }
    // Visits the position of each element. A vector starts with its count in 4 bytes, and the
    // whole of it is checked against the file's end before the first visit.
    void each(int field, size_t size, const std::function<void(size_t)>& visit) const {
        if (!has(field)) return;
        auto start = follow(place(field)).m_at;
        auto count = read<uint32_t>(start);
        if (start + 4 + count * size > size_t(m_file.size())) fail();
        for (size_t i = 0; i < count; ++i) visit(start + 4 + i * size);
    }

    QByteArrayView m_file;
    size_t m_at;
};

// Reads the bytes as Stored and converts each to Number. Bytes at the end that do not fill a whole
// element are dropped: 10 bytes hold two floats.
template <class Stored, class Number>
std::vector<Number> numbers(const QByteArray& bytes) {
    std::vector<Stored> stored(size_t(bytes.size()) / sizeof(Stored));
    std::memcpy(stored.data(), bytes.constData(), stored.size() * sizeof(Stored));
    return {stored.begin(), stored.end()};
}

TFLiteFile::Tensor readTensor(const Table& table, const std::vector<Table>& buffers) {
    enum { float32 = 0, float16 = 1, int32 = 2 };
    TFLiteFile::Tensor tensor;
    for (int size : table.values<int32_t>(0)) tensor.shape.push_back(size_t(size));
    auto data = buffers.at(table.value<uint32_t>(2, 0)).bytes(0);
    // A computed tensor has no data in its buffer, so only its shape is known.
    if (data.isEmpty()) return tensor;
    switch (table.value<int8_t>(1, float32)) {
    case float32:
        tensor.numbers = numbers<float, float>(data);
        break;
    case float16:
        tensor.numbers = numbers<qfloat16, float>(data);
        break;
    case int32:
        tensor.integers = numbers<int32_t, int>(data);
        break;
    }
    return tensor;
}

} // namespace

// A shape of 1, 3, 4 gives 12. Without dimensions it is 1, a single value.
size_t TFLiteFile::Tensor::count() const {
    return std::accumulate(shape.begin(), shape.end(), size_t(1), std::multiplies<>());
}

// Each kind of operator has its own table of options.
static void readOptions(TFLiteFile::Operator& step, const Table& options) {
    using Kind = TFLiteFile::Kind;
    auto activation = [&](int field) {
        step.activation = TFLiteFile::Activation(options.value<int8_t>(field, 0));
    };
    auto window = [&] {
        // 0 stands for "same" and is also the default, so an absent field means the same.
        step.padsSame = options.value<int8_t>(0, 0) == 0;
        step.strideX = options.value<uint32_t>(1, 1);
        step.strideY = options.value<uint32_t>(2, 1);
    };
    // The numbers of the fields differ from table to table: the activation is field 3, 4, 5 or 0,
    // depending on what precedes it.
    switch (step.kind) {
    case Kind::convolution:
        window();
        activation(3);
        break;
    case Kind::depthwiseConvolution:
        window();
        step.depthMultiplier = options.value<uint32_t>(3, 1);
        activation(4);
        break;
    case Kind::maxPool:
        window();
        step.windowX = options.value<uint32_t>(3, 1);
        step.windowY = options.value<uint32_t>(4, 1);
        activation(5);
        break;
    case Kind::add:
    case Kind::fullyConnected:
        activation(0);
        break;
    case Kind::resizeBilinear:
        step.alignsCorners = options.value<uint8_t>(2, 0) != 0;
        step.halfPixelCenters = options.value<uint8_t>(3, 0) != 0;
        break;
    default:
        break;
    }
}

TFLiteFile::TFLiteFile(const QByteArray& file) {
    // The identifier follows the 4 bytes that lead to the root. A file too short for it fails here
    // too.
    if (file.mid(4, 4) != "TFL3") throw Error("This is no model that Orvane can read.");
    auto model = Table::root(file);
    auto graph = model.tables(2).at(0);
    auto buffers = model.tables(4);
    auto kinds = model.tables(1);

    for (const auto& tensor : graph.tables(0)) tensors.push_back(readTensor(tensor, buffers));
    inputs = graph.values<int32_t>(1);
    outputs = graph.values<int32_t>(2);
    for (const auto& table : graph.tables(3)) {
        const auto& kind = kinds.at(table.value<uint32_t>(0, 0));
        // Newer files also store the code in a wider field.
        int code = std::max<int>(kind.value<int8_t>(0, 0), kind.value<int32_t>(3, 0));
        // A code that Kind does not list is kept as its number, and readOptions() leaves its
        // options at their defaults.
        Operator step{
            .kind = Kind(code), .inputs = table.values<int32_t>(1), .outputs = table.values<int32_t>(2)};
        // Without a table of options, the defaults of Operator apply.
        if (table.has(4)) readOptions(step, table.table(4));
        operators.push_back(std::move(step));
    }
}

} // namespace orvane
