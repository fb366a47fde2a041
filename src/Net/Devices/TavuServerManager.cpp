#include "TavuServerManager.h"

#include <algorithm>
#include <mutex>

namespace TavuNet {

namespace {

TavuServerManager* current = nullptr;

struct Nobody : KnownDevices {};
std::mutex publishedMutex;
std::shared_ptr<const KnownDevices> published = std::make_shared<Nobody>();

void SetPublished(std::shared_ptr<const KnownDevices> devices) {
    std::scoped_lock lock(publishedMutex);
    published.swap(devices);
}

template <class Device>
void AddOrReplace(QList<std::shared_ptr<Device>>& devices, const std::shared_ptr<Device>& device) {
    const auto known = std::find_if(devices.begin(), devices.end(), [&](const auto& d) { return d->id == device->id; });
    if (known == devices.end()) devices.append(device);
    else *known = device;
}

}  // namespace

TavuServerManager::TavuServerManager() { current = this; }
TavuServerManager::~TavuServerManager() {
    current = nullptr;
    SetPublished(std::make_shared<Nobody>());
}
TavuServerManager* TavuServerManager::Current() { return current; }

void TavuServerManager::SetMyTavuAccount(const TavuNet::MyTavuAccount& account) {
    myTavuAccount_ = account;
    Publish();
}

void TavuServerManager::SetPrimaryServer(const std::shared_ptr<TavuServer>& server) {
    primaryServer_ = server;
    Publish();
}

void TavuServerManager::AddServer(const std::shared_ptr<TavuServer>& server) {
    AddOrReplace(servers_, server);
    Publish();
}

void TavuServerManager::AddPlayer(const std::shared_ptr<TavuPlayer>& player) {
    AddOrReplace(players_, player);
    Publish();
}

void TavuServerManager::Publish() const { SetPublished(std::make_shared<KnownDevices>(*this)); }

std::shared_ptr<const KnownDevices> TavuServerManager::Published() {
    std::scoped_lock lock(publishedMutex);
    return published;
}

}  // namespace TavuNet
