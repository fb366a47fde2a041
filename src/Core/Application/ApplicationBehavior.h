#pragma once

#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QObject>

#include <memory>
#include <vector>

namespace Tavu {

/// A small feature that follows the life cycle of the application: keeps the display on, locks the account after a
/// pause, hides the pointer. Each overrides the events that it needs. Main thread only.
class ApplicationBehavior : public QObject {
public:
    virtual void OnInitializingProcess() {}         ///< the last session's state is loaded; nothing is shown yet
    virtual void OnStarted() {}                     ///< the home page is shown
    virtual void OnActivated(bool /*isActive*/) {}  ///< the window got or lost the focus
    virtual void OnVisibilityChanged(bool /*isVisible*/) {}  ///< the window was shown, or was closed or minimised
    virtual void OnCurrentUserChanged() {}  ///< somebody signed in or out, or switched to another user of the home
    virtual void OnSuspending() {}
    virtual void OnResuming() {}
};

/// Passes an event to every behaviour in the order in which they were added, even when one of them throws. Changes of
/// preferences are announced by the preferences themselves.
class ApplicationBehaviors {
public:
    void Add(std::shared_ptr<ApplicationBehavior> behavior) { behaviors_.push_back(std::move(behavior)); }

    template <class... Parameters, class... Arguments>
    void Tell(void (ApplicationBehavior::*event)(Parameters...), Arguments... arguments) const {
        for (const auto& behavior : behaviors_)
            TavuNet::LogExceptionIfThrown([&] { (behavior.get()->*event)(arguments...); });
    }

private:
    std::vector<std::shared_ptr<ApplicationBehavior>> behaviors_;
};

}  // namespace Tavu
