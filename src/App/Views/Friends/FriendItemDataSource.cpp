#include "FriendItemDataSource.h"

#include <App/Pictures/Avatar.h>
#include <Net/Http/TavuClient.h>

#include <QGuiApplication>

namespace Tavu {

QString FriendItemDataSource::Username() const {
    const QString username = item_->Get("username");
    return username.isEmpty() ? item_->Get("title") : username;
}

QString FriendItemDataSource::Image() const {
    constexpr int size = 56;  // that of all lists, so that they share one picture
    return ToAvatar(*TavuNet::TavuClient::FromItem(*item_), item_->Get("thumb"), size, qGuiApp->devicePixelRatio());
}

QString FriendItemDataSource::Invitation() const {
    switch (type_) {
        case FriendType::IncomingRequest: return tr("Invited you");
        case FriendType::OutgoingRequest: return tr("Invitation sent");
        default: return {};
    }
}

}  // namespace Tavu
