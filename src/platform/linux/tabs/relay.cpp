// Connects a browser with Orvane. The browser starts and ends the relay for Orvane's extension, and exchanges messages over its
// input and output. Orvane exchanges lines of JSON over its socket. Plain system calls make it start at once.
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

// Browsers accept no longer message.
constexpr size_t longestMessage = 64 << 20;

bool writeAll(int to, const char* bytes, size_t size) {
    while (size > 0) {
        auto written = ::write(to, bytes, size);
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        bytes += written;
        size -= size_t(written);
    }
    return true;
}

// Appends what has arrived. False if the other side has left.
bool readMore(int from, std::string& waiting) {
    char piece[65536];
    auto count = ::read(from, piece, sizeof piece);
    if (count < 0) return errno == EINTR;
    waiting.append(piece, size_t(count));
    return count > 0 && waiting.size() < longestMessage;
}

// A message is its length in four bytes, then the JSON.
void passMessages(std::string& fromBrowser, int orvane) {
    uint32_t size = 0;
    while (fromBrowser.size() >= sizeof size) {
        std::memcpy(&size, fromBrowser.data(), sizeof size);
        if (fromBrowser.size() < sizeof size + size) return;
        // Without a connection to Orvane, the answer is dropped.
        auto line = fromBrowser.substr(sizeof size, size) + "\n";
        if (orvane >= 0) writeAll(orvane, line.data(), line.size());
        fromBrowser.erase(0, sizeof size + size);
    }
}

void passLines(std::string& fromOrvane) {
    for (auto end = fromOrvane.find('\n'); end != std::string::npos; end = fromOrvane.find('\n')) {
        auto size = uint32_t(end);
        writeAll(STDOUT_FILENO, reinterpret_cast<const char*>(&size), sizeof size);
        writeAll(STDOUT_FILENO, fromOrvane.data(), size);
        fromOrvane.erase(0, end + 1);
    }
}

// The folder is the person's own: no other account can open it.
int listenAt(sockaddr_un& address) {
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    if (!folder) return -1;
    std::string path = folder;
    path += "/orvane-tabs";
    ::mkdir(path.c_str(), 0700);
    path += '/';
    // A browser runs one relay for each of its profiles.
    path += std::to_string(::getppid()) + "." + std::to_string(::getpid());
    if (path.size() >= sizeof address.sun_path) return -1;
    address.sun_family = AF_UNIX;
    std::strcpy(address.sun_path, path.c_str());
    ::unlink(address.sun_path);
    int server = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (::bind(server, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0
        || ::listen(server, 8) != 0)
        return -1;
    return server;
}

} // namespace

int main() {
    std::signal(SIGPIPE, SIG_IGN);
    sockaddr_un address{};
    int server = listenAt(address);
    if (server < 0) return 1;

    int orvane = -1;
    std::string fromBrowser, fromOrvane;
    while (true) {
        // One connection at a time: the next one waits for the end of this one.
        pollfd watched[]{{STDIN_FILENO, POLLIN, 0}, {orvane < 0 ? server : orvane, POLLIN, 0}};
        if (::poll(watched, 2, -1) < 0 && errno != EINTR) break;
        if (watched[0].revents) {
            if (!readMore(STDIN_FILENO, fromBrowser)) break;
            passMessages(fromBrowser, orvane);
        }
        if (!watched[1].revents) continue;
        if (orvane < 0) {
            orvane = ::accept4(server, nullptr, nullptr, SOCK_CLOEXEC);
        } else if (readMore(orvane, fromOrvane)) {
            passLines(fromOrvane);
        } else {
            ::close(orvane);
            orvane = -1;
            fromOrvane.clear();
        }
    }
    ::unlink(address.sun_path);
}
