// One pane of the settings for as long as the person looks at it: it gathers the state for its form, and carries out what
// they do there. Panes keep nothing: what lasts is in the settings and in the services. Main thread.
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
    // The form is asked for again after it.
    virtual void act(const Act& act) = 0;
    // The person comes back to Orvane, perhaps from the desktop's own settings, or from installing something.
    virtual void personReturned() { changed.send(); }

    // The form may be another one now.
    Signal<> changed;

protected:
    // Requested once the pane has gone: its tasks touch it no more then, though what they do goes on.
    std::stop_token life() const { return m_life.stop(); }
    // The form follows whatever this watches.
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
