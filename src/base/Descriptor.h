// A file descriptor that closes itself.
#pragma once

#include <unistd.h>

#include <utility>

namespace orvane {

// Owns one file descriptor, with -1 for none. Moving hands it over; move assignment swaps, so the
// former descriptor is closed when `other` is destroyed.
struct Descriptor {
    int fd = -1;

    Descriptor() = default;
    Descriptor(int fd) : fd(fd) {}
    Descriptor(Descriptor&& other) noexcept : fd(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(fd, other.fd);
        return *this;
    }
    ~Descriptor() {
        if (fd >= 0) ::close(fd);
    }
    int release() { return std::exchange(fd, -1); }
};

} // namespace orvane
