#include "support/Fuzz.h"

#include <QCoreApplication>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

// This thread's processor time, which a busy machine does not stretch.
static double processorMs() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
}

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv) {
    static QCoreApplication application(*argc, *argv);
    return 0;
}

static double timeOf(QByteArrayView input) {
    auto start = processorMs();
    orvane::fuzz(input);
    return processorMs() - start;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    QByteArrayView input(data, qsizetype(size));
    double time = timeOf(input);
    // A single slow run may be the machine's fault.
    for (int again = 0; again < 3 && time > 50; ++again) time = std::min(time, timeOf(input));
    if (time > 50) {
        std::fprintf(stderr, "An input of %zu bytes took %.0f ms\n", size, time);
        std::abort();
    }
    return 0;
}
