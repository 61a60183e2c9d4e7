#include "platform/linux/ThemeSounds.h"

#include <QCoreApplication>

#include <canberra.h>

namespace orvane {

struct ThemeSounds::Loop {
    std::shared_ptr<ca_context> context;
    QByteArray name;
    uint32_t id = 0;
    bool ended = false;
};

ThemeSounds::ThemeSounds() {
    ca_context* context = nullptr;
    if (ca_context_create(&context) == CA_SUCCESS) m_context.reset(context, ca_context_destroy);
}

ThemeSounds::~ThemeSounds() = default;

// Plays it once more when it has come to its end, which a thread of the library tells.
void ThemeSounds::play(std::shared_ptr<Loop> loop) {
    ca_proplist* properties = nullptr;
    ca_proplist_create(&properties);
    ca_proplist_sets(properties, CA_PROP_EVENT_ID, loop->name);
    ca_proplist_sets(properties, CA_PROP_MEDIA_ROLE, "alarm");
    auto* again = new std::shared_ptr(loop);
    auto ended = [](ca_context*, uint32_t, int result, void* data) {
        std::unique_ptr<std::shared_ptr<Loop>> loop(static_cast<std::shared_ptr<Loop>*>(data));
        if (result != CA_SUCCESS) return;
        QMetaObject::invokeMethod(QCoreApplication::instance(), [loop = *loop] {
            if (!loop->ended) play(loop);
        });
    };
    if (ca_context_play_full(loop->context.get(), loop->id, properties, ended, again) != CA_SUCCESS)
        delete again;
    ca_proplist_destroy(properties);
}

Subscription ThemeSounds::loop(const QString& name) {
    if (!m_context) return {};
    static uint32_t ids = 0;
    auto loop = std::make_shared<Loop>(Loop{m_context, name.toUtf8(), ++ids});
    play(loop);
    return Subscription([loop] {
        loop->ended = true;
        ca_context_cancel(loop->context.get(), loop->id);
    });
}

void ThemeSounds::play(const QString& name) {
    constexpr uint32_t unnamed = 0;
    if (m_context)
        ca_context_play(m_context.get(), unnamed, CA_PROP_EVENT_ID, name.toUtf8().constData(), nullptr);
}

} // namespace orvane
