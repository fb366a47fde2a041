#include "NetworkInformation.h"

#include <atomic>

namespace Platform {

namespace {

std::atomic<NetworkInformation*> current = nullptr;

}  // namespace

NetworkInformation::NetworkInformation() { current = this; }
NetworkInformation::~NetworkInformation() {
    NetworkInformation* self = this;
    current.compare_exchange_strong(self, nullptr);  // a successor may be there already
}

NetworkInformation* NetworkInformation::Current() { return current; }

}  // namespace Platform
