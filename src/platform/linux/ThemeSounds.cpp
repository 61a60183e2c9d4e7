#include "platform/linux/ThemeSounds.h"

#include <QCoreApplication>
#include <QTimer>

#include <canberra.h>

namespace orvane {

using namespace std::chrono_literals;

static std::shared_ptr<ca_context> newContext() {
    ca_context* context = nullptr;
    if (ca_context_create(&context) != CA_SUCCESS) return {};
    return {context, ca_context_destroy};
}

struct ThemeSounds::Loop {
    std::shared_ptr<ca_context> context;
    QByteArray name;
    uint32_t id = 0;
    bool ended = false;
};

void ThemeSounds::play(std::shared_ptr<Loop> loop) {
    ca_proplist* properties = nullptr;
    ca_proplist_create(&properties);
    ca_proplist_sets(properties, CA_PROP_EVENT_ID, loop->name);
    ca_proplist_sets(properties, CA_PROP_MEDIA_ROLE, "alarm");
    auto* again = new std::shared_ptr(loop);
    // A thread of the library tells it. The main thread alone lets go of the loop: who does so last closes the library.
    auto ended = [](ca_context*, uint32_t, int result, void* data) {
        QMetaObject::invokeMethod(QCoreApplication::instance(), [data, result] {
            std::unique_ptr<std::shared_ptr<Loop>> loop(static_cast<std::shared_ptr<Loop>*>(data));
            goOn(*loop, result);
        });
    };
    int result = loop->context ? ca_context_play_full(loop->context.get(), loop->id, properties, ended, again)
                               : CA_ERROR_OOM;
    if (result != CA_SUCCESS) {
        delete again;
        goOn(loop, result);
    }
    ca_proplist_destroy(properties);
}

void ThemeSounds::goOn(std::shared_ptr<Loop> loop, int result) {
    if (loop->ended || result == CA_ERROR_NOTFOUND) return;
    if (result == CA_SUCCESS) return play(loop);
    // After log-in, and while the sound service is updated, there is none for a while. The library does not look for it
    // again, so it begins anew.
    QTimer::singleShot(1s, QCoreApplication::instance(), [loop] {
        if (loop->ended) return;
        loop->context = newContext();
        play(loop);
    });
}

Subscription ThemeSounds::loop(const QString& name) {
    static uint32_t ids = 0;
    auto loop = std::make_shared<Loop>(Loop{newContext(), name.toUtf8(), ++ids});
    play(loop);
    return Subscription([loop] {
        loop->ended = true;
        if (loop->context) ca_context_cancel(loop->context.get(), loop->id);
    });
}

void ThemeSounds::play(const QString& name) {
    constexpr uint32_t unnamed = 0;
    auto play = [&] {
        return m_context
               && ca_context_play(m_context.get(), unnamed, CA_PROP_EVENT_ID, name.toUtf8().constData(),
                                  nullptr)
                      == CA_SUCCESS;
    };
    if (play()) return;
    m_context = newContext();
    play();
}

} // namespace orvane
