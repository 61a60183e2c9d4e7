// One pane of the settings, which lives while the person looks at it: it gathers the state for its form, and carries out
// what they do there. Lasting data is in the settings and in the services. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "base/Signal.h"
#include "base/Task.h"
#include "ui/settings/Form.h"

namespace orvane {

class Pane {
public:
    Pane() = default;
    virtual ~Pane() = default;
    Pane(const Pane&) = delete;

    virtual Form form() const = 0;
    // Afterwards the form is drawn again.
    virtual void act(const Act& act) = 0;
    // The person comes back to Orvane, perhaps from the desktop's own settings, or from installing something.
    virtual void personReturned() { changed.send(); }

    Signal<> changed;

protected:
    // Stops when the pane is deleted. Its tasks must not touch the pane after that, but finish their work.
    std::stop_token life() const { return m_life.stop(); }
    // Keeps the subscription as long as the pane lives.
    void watch(Subscription subscription) { m_subscriptions.push_back(std::move(subscription)); }
    template <class Source>
    void follow(const Source& source) {
        watch(source.observe([this](const auto&...) { changed.send(); }));
    }

private:
    std::vector<Subscription> m_subscriptions;
    Lifetime m_life;
};

} // namespace orvane
