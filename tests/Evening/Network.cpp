#include "Network.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>

namespace Evening {

namespace {

const QString service = QStringLiteral("org.freedesktop.NetworkManager");
const QString place = QStringLiteral("/org/freedesktop/NetworkManager");
constexpr uint noConnectivity = 1, fullConnectivity = 4, ethernet = 1;

using Interfaces = QMap<QString, QVariantMap>;

}  // namespace

Network::Network(const QString& bus)
    : bus_(QDBusConnection::connectToBus(bus, "network")), connectivity_(fullConnectivity) {
    qDBusRegisterMetaType<Interfaces>();
    qDBusRegisterMetaType<QMap<QDBusObjectPath, Interfaces>>();
    if (!bus_.registerVirtualObject("/org/freedesktop", this, QDBusConnection::SubPath) ||
        !bus_.registerService(service))
        qFatal("No network: %s", qPrintable(bus_.lastError().message()));
}

void Network::Disconnect() {
    connectivity_ = noConnectivity;
    auto change = QDBusMessage::createSignal(place, "org.freedesktop.DBus.Properties", "PropertiesChanged");
    change << service << QVariantMap{{"Connectivity", connectivity_}} << QStringList();
    bus_.send(change);
}

bool Network::handleMessage(const QDBusMessage& message, const QDBusConnection& bus) {
    if (message.member() != "GetManagedObjects") return false;
    const QDBusObjectPath manager(place), connection(place + "/ActiveConnection/1"), cable(place + "/Devices/1");
    const QMap<QDBusObjectPath, Interfaces> objects{
        {manager,
         {{service, {{"PrimaryConnection", QVariant::fromValue(connection)}, {"Connectivity", connectivity_}}}}},
        {connection,
         {{service + ".Connection.Active", {{"Devices", QVariant::fromValue(QList<QDBusObjectPath>{cable})}}}}},
        {cable, {{service + ".Device", {{"DeviceType", ethernet}}}}}};
    return bus.send(message.createReply(QVariant::fromValue(objects)));
}

}  // namespace Evening
