#include "PushChannel.h"

#include <stdexcept>

namespace Platform {

Async::Task<QUrl> PushChannel::CreateAsync() {
    throw std::runtime_error("This system has no service for push notifications");
    co_return {};
}

}  // namespace Platform
