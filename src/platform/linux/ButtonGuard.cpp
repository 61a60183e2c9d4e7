#include "platform/linux/ButtonGuard.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xtest.h>

namespace orvane {

// A file with the X request that releases the first button.
static Descriptor releaseRequest(uint8_t extension) {
    xcb_test_fake_input_request_t request{.major_opcode = extension,
                                          .minor_opcode = XCB_TEST_FAKE_INPUT,
                                          .length = sizeof request / 4,
                                          .type = XCB_BUTTON_RELEASE,
                                          .detail = 1};
    Descriptor file = memfd_create("button", MFD_CLOEXEC);
    if (write(file.fd, &request, sizeof request) != ssize_t(sizeof request)) return {};
    lseek(file.fd, 0, SEEK_SET);
    return file;
}

ButtonGuard::ButtonGuard() : m_connection(xcb_connect(nullptr, nullptr), xcb_disconnect) {
    if (xcb_connection_has_error(m_connection.get())) return;
    auto* extension = xcb_get_extension_data(m_connection.get(), &xcb_test_id);
    int pipe[2];
    if (!extension || !extension->present || pipe2(pipe, O_CLOEXEC) != 0) return;
    m_alive = pipe[1];
    Descriptor waiting = pipe[0];
    auto request = releaseRequest(extension->major_opcode);

    // The shell reads a line when all is well, and none when Orvane has died.
    char shell[] = "sh", option[] = "-c", script[] = "read -r _ || { cat <&4 >&3; sleep 0.1; }";
    char* arguments[] = {shell, option, script, nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // Moves them aside first: one may have the target number of another.
    constexpr int aside = 100;
    posix_spawn_file_actions_adddup2(&files, waiting.fd, aside);
    posix_spawn_file_actions_adddup2(&files, xcb_get_file_descriptor(m_connection.get()), aside + 1);
    posix_spawn_file_actions_adddup2(&files, request.fd, aside + 2);
    posix_spawn_file_actions_adddup2(&files, aside, 0);
    posix_spawn_file_actions_adddup2(&files, aside + 1, 3);
    posix_spawn_file_actions_adddup2(&files, aside + 2, 4);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // A signal to Orvane's process group does not reach it.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    if (posix_spawn(&m_process, "/bin/sh", &files, &attributes, arguments, environ) != 0) m_process = 0;
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
}

ButtonGuard::~ButtonGuard() {
    if (m_process == 0) return;
    [[maybe_unused]] auto written = write(m_alive.fd, "\n", 1);
    waitpid(m_process, nullptr, 0);
}

} // namespace orvane
