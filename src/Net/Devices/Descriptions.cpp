#include "Descriptions.h"

#include <Net/Tools/EnumNames.h>

namespace TavuNet {

QString ToDescription(ConnectionOwnership ownership) { return QString::fromLatin1(EnumName(ownership)).toLower(); }

QString ToDescription(TavuConnectionType type) {
    switch (type) {
        case TavuConnectionType::Local: return "local";
        case TavuConnectionType::Remote: return "remote";
        case TavuConnectionType::MyTavu: return "online";
        default: return {};
    }
}

QString ToCapitalizedDescription(ConnectionState state) {
    return state == ConnectionState::Unavailable ? "Offline" : QString::fromLatin1(EnumName(state));
}

TavuProvides ToTavuProvidesFlags(const QString& text) {
    return ToFlags<TavuProvide>(text, [](const QString& name) { return name == "sync-target" ? "synctarget" : name; });
}

}  // namespace TavuNet
