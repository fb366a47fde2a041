#include "SectionMemory.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

using TavuNet::TavuServer;

SectionMemory::SectionMemory(const TavuNet::TavuItem& section) : uuid_(section.Find("uuid").value_or("")) {
    const auto client = TavuNet::TavuClient::FromItem(section);
    if (!client || client->DeviceId().isEmpty()) return;
    server_ =
        std::dynamic_pointer_cast<TavuServer>(TavuNet::TavuServerManager::Current()->FindDevice(client->DeviceId()));
}

QString SectionMemory::Get(const char* name) const {
    return server_ ? server_->CustomProperties().Get(MakeName(name)) : QString();
}

void SectionMemory::Set(std::initializer_list<std::pair<const char*, QString>> values) const {
    if (!server_) return;
    TavuNet::PropertyContainer properties = server_->CustomProperties();
    bool isNews = false;
    for (const auto& [name, value] : values) {
        if (Get(name) == value) continue;
        isNews = true;
        if (value.isEmpty()) properties.Delete(MakeName(name));
        else properties.Set(MakeName(name), value);
    }
    if (isNews) server_->SetCustomProperties(properties);
}

std::string SectionMemory::MakeName(const char* name) const {
    return std::string(TavuServer::LibrarySectionNs) + ':' + uuid_ + ':' + name;
}

}  // namespace Tavu
