#pragma once

#include <atomic>

namespace Platform {

/// Base of the few objects that the whole process shares: `Current()` returns the one that was made last, while it
/// exists. Any thread may call it.
///
///     class EventManager : public QObject, public Platform::ProcessWide<EventManager> {
template <class T>
class ProcessWide {
public:
    /// Null while there is none.
    static T* Current() { return static_cast<T*>(current_.load()); }

protected:
    ProcessWide() { current_ = this; }
    ProcessWide(const ProcessWide&) = delete;
    ~ProcessWide() {
        ProcessWide* self = this;
        current_.compare_exchange_strong(self, nullptr);  // a successor may be there already
    }

private:
    static inline std::atomic<ProcessWide*> current_ = nullptr;
};

}  // namespace Platform
