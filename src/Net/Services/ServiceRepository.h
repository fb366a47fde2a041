#pragma once

#include <Net/Tracing/Invariant.h>

#include <memory>
#include <mutex>

namespace TavuNet {

/// The services that a lower room needs and a higher one makes, by their interface. Any thread.
///
///     ServiceRepository::RegisterService<IDisplayInfoService>(std::make_shared<DisplayInfoService>());
class ServiceRepository {
public:
    /// Takes the place of an earlier one.
    template <class T>
    static void RegisterService(std::type_identity_t<std::shared_ptr<T>> service) {
        const std::scoped_lock lock(mutex_);
        service_<T> = std::move(service);
    }

    /// Null when nobody registered one, which is a mistake.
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
