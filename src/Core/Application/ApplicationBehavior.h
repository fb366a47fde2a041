#pragma once

#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QObject>

#include <memory>
#include <vector>

namespace Tavu {

/// A small part of the application that goes by its life: keeps the display on, locks the account after a pause, hides
/// the pointer. Each overrides what it needs. Main thread only.
class ApplicationBehavior : public QObject {
public:
    virtual void OnInitializingProcess() {}                  ///< what the last run left is there; nothing is shown yet
    virtual void OnStarted() {}                              ///< people see their shelves
    virtual void OnActivated(bool /*isActive*/) {}           ///< the window, or no longer
    virtual void OnVisibilityChanged(bool /*isVisible*/) {}  ///< of the window: it may be closed, or only minimised
    virtual void OnCurrentUserChanged() {}  ///< somebody signed in or out, or another of the home took over
    virtual void OnSuspending() {}
    virtual void OnResuming() {}
};

/// Tells every behaviour, in the order in which they were added, whether or not the one before fails. Preferences
/// announce their changes themselves.
class ApplicationBehaviors {
public:
    void Add(std::shared_ptr<ApplicationBehavior> behavior) { behaviors_.push_back(std::move(behavior)); }

    /// Null when there is none of this kind.
    template <class Behavior>
    Behavior* Get() const {
        for (const auto& behavior : behaviors_)
            if (auto* found = dynamic_cast<Behavior*>(behavior.get())) return found;
        return nullptr;
    }

    template <class... Parameters, class... Arguments>
    void Tell(void (ApplicationBehavior::*event)(Parameters...), Arguments... arguments) const {
        for (const auto& behavior : behaviors_)
            TavuNet::LogExceptionIfThrown([&] { (behavior.get()->*event)(arguments...); });
    }

private:
    std::vector<std::shared_ptr<ApplicationBehavior>> behaviors_;
};

}  // namespace Tavu
