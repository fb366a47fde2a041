#include "NetworkInformation.h"

#include <atomic>

namespace Platform {

namespace {

std::atomic<NetworkInformation*> current = nullptr;

}  // namespace

NetworkInformation::NetworkInformation() { current = this; }
NetworkInformation::~NetworkInformation() { current = nullptr; }

NetworkInformation* NetworkInformation::Current() { return current; }

}  // namespace Platform
