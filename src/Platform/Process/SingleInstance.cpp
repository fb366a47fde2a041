#include "SingleInstance.h"

#include <QDBusMessage>
#include <QDBusReply>

namespace Platform {

namespace {

const QString name = QStringLiteral("com.tavuapp.Tavu");
const QString path = QStringLiteral("/com/tavuapp/Tavu");
const QString userPath = path + QStringLiteral("/UnlockedUser");
const QString interface = QStringLiteral("org.freedesktop.Application");
const QString launchAction = QStringLiteral("launch");

/// A bus that hangs must not keep the window back for long.
constexpr int longestWait = 2000;

/// Says which start may bring its window to the front.
const QString tokenKey = QStringLiteral("activation-token");
constexpr const char* tokenVariable = "XDG_ACTIVATION_TOKEN";

}  // namespace

std::optional<qint64> UnlockedUser::Ask() {
    QDBusMessage question = QDBusMessage::createMethodCall(name, userPath, name, "Id");
    question.setAutoStartService(false);
    const QDBusReply<qlonglong> id = QDBusConnection::sessionBus().call(question, QDBus::Block, longestWait);
    return id.isValid() && id.value() >= 0 ? std::optional<qint64>(id.value()) : std::nullopt;
}

SingleInstance::SingleInstance() : bus_(QDBusConnection::sessionBus()) {
    if (!bus_.isConnected()) return;
    constexpr uint doNotQueue = 4;
    constexpr uint exists = 3;
    // Comes before the name, since whoever owns that has to answer.
    bus_.registerObject(path, this, QDBusConnection::ExportScriptableSlots);
    bus_.registerObject(userPath, &user_, QDBusConnection::ExportScriptableSlots);
    QDBusMessage wish = QDBusMessage::createMethodCall("org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                       "org.freedesktop.DBus", "RequestName");
    wish << name << doNotQueue;
    isFirst_ = bus_.call(wish, QDBus::Block, longestWait).arguments().value(0).toUInt() != exists;
}

bool SingleInstance::HandOver(const QString& argument) {
    QVariantMap platformData;
    if (qEnvironmentVariableIsSet(tokenVariable)) platformData[tokenKey] = qEnvironmentVariable(tokenVariable);
    const auto message = [&](const char* method) {
        return QDBusMessage::createMethodCall(name, path, interface, method);
    };
    QDBusMessage call;
    if (argument.isEmpty()) call = message("Activate") << platformData;
    else call = message("ActivateAction") << launchAction << QVariant(QVariantList{argument}) << platformData;
    return bus_.call(call, QDBus::Block, longestWait).type() == QDBusMessage::ReplyMessage;
}

void SingleInstance::Activate(const QVariantMap& platformData) {
    ActivateAction(launchAction, {QString()}, platformData);
}

void SingleInstance::Open(const QStringList& links, const QVariantMap& platformData) {
    for (const QString& link : links) ActivateAction(launchAction, {link}, platformData);
}

void SingleInstance::ActivateAction(const QString& action, const QVariantList& parameters,
                                    const QVariantMap& platformData) {
    if (action != launchAction) return;
    if (platformData.contains(tokenKey)) qputenv(tokenVariable, platformData.value(tokenKey).toString().toUtf8());
    emit launched(parameters.value(0).toString());
}

}  // namespace Platform
