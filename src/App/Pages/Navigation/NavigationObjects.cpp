#include "NavigationObjects.h"

#include <QHash>
#include <QUuid>

#include <mutex>

namespace Tavu {

namespace {

std::mutex navigationObjectsMutex;
QHash<QString, NavigationParameter> navigationObjects;

}  // namespace

QString NavigationObjects::Checkin(NavigationParameter parameter) {
    const QString key = QUuid::createUuid().toString(QUuid::WithoutBraces);
    std::scoped_lock lock(navigationObjectsMutex);
    navigationObjects.insert(key, std::move(parameter));
    return key;
}

NavigationParameter NavigationObjects::Checkout(const QString& key) {
    std::scoped_lock lock(navigationObjectsMutex);
    return navigationObjects.take(key);
}

}  // namespace Tavu
