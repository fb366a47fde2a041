#pragma once

#include <Net/Tracing/Invariant.h>

#include <memory>
#include <mutex>

namespace TavuNet {

/// A registry for services that a lower layer uses through an interface and a higher layer implements. Any thread.
///
///     ServiceRepository::RegisterService<IDisplayInfoService>(std::make_shared<DisplayInfoService>());
class ServiceRepository {
public:
    /// Replaces a service that was registered before.
    template <class T>
    static void RegisterService(std::type_identity_t<std::shared_ptr<T>> service) {
        const std::scoped_lock lock(mutex_);
        service_<T> = std::move(service);
    }

    /// Null when no such service is registered, which is reported as a bug.
    template <class T>
    static std::shared_ptr<T> Get(std::source_location caller = std::source_location::current()) {
        const std::shared_ptr<T> service = [] {
            const std::scoped_lock lock(mutex_);
            return service_<T>;
        }();
        Invariant::Assert(service != nullptr, "The service is not registered", caller);
        return service;
    }

private:
    template <class T>
    static inline std::shared_ptr<T> service_;
    static inline std::mutex mutex_;
};

}  // namespace TavuNet
