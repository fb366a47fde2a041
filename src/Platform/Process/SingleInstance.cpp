#include "SingleInstance.h"

#include <QDBusMessage>
#include <QDBusReply>

namespace Platform {

namespace {

const QString application = QStringLiteral("com.tavuapp.Tavu");
const QString userPath = QStringLiteral("/com/tavuapp/Tavu/UnlockedUser");
const QString interface = QStringLiteral("org.freedesktop.Application");
const QString launchAction = QStringLiteral("launch");

/// A bus that hangs must not keep the window back for long.
constexpr int longestWait = 2000;

// Flags for the bus's "RequestName", and one of its answers.
constexpr uint waitForName = 0;
constexpr uint takeNameOrGiveUp = 4;
constexpr uint exists = 3;

/// The key of the token that allows a start to bring its window to the front.
const QString tokenKey = QStringLiteral("activation-token");
constexpr const char* tokenVariable = "XDG_ACTIVATION_TOKEN";

}  // namespace

std::optional<qint64> UnlockedUser::Ask() {
    QDBusMessage question = QDBusMessage::createMethodCall(application, userPath, application, "Id");
    question.setAutoStartService(false);
    const QDBusReply<qlonglong> id = QDBusConnection::sessionBus().call(question, QDBus::Block, longestWait);
    return id.isValid() && id.value() >= 0 ? std::optional<qint64>(id.value()) : std::nullopt;
}

SingleInstance::SingleInstance(const QString& name)
    : name_(name), path_('/' + QString(name).replace('.', '/')), bus_(QDBusConnection::sessionBus()) {
    if (!bus_.isConnected()) return;
    // Register the objects before the name, since the owner of the name has to answer.
    bus_.registerObject(path_, this, QDBusConnection::ExportScriptableSlots);
    bus_.registerObject(userPath, &user_, QDBusConnection::ExportScriptableSlots);
    const QDBusMessage answer = bus_.call(AskBus("RequestName") << takeNameOrGiveUp, QDBus::Block, longestWait);
    isFirst_ = answer.arguments().value(0).toUInt() != exists;
}

SingleInstance::~SingleInstance() {
    // The process may live on for a while, and would keep the name from the next instance.
    if (bus_.isConnected()) bus_.send(AskBus("ReleaseName"));
}

QDBusMessage SingleInstance::AskBus(const char* method) const {
    return QDBusMessage::createMethodCall("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                                          method)
           << name_;
}

void SingleInstance::Succeed() {
    if (bus_.isConnected()) bus_.send(AskBus("RequestName") << waitForName);
}

bool SingleInstance::HandOver(const QString& argument) {
    QVariantMap platformData;
    if (qEnvironmentVariableIsSet(tokenVariable)) platformData[tokenKey] = qEnvironmentVariable(tokenVariable);
    const auto message = [&](const char* method) {
        return QDBusMessage::createMethodCall(name_, path_, interface, method);
    };
    // A slow instance still has the first call in its queue, and must not play the same link twice.
    const QDBusMessage owner = bus_.call(AskBus("GetNameOwner"), QDBus::Block, longestWait);
    const bool hasArgument = !slowInstance_.isEmpty() && owner.arguments().value(0) == slowInstance_;
    QDBusMessage call;
    if (argument.isEmpty() || hasArgument) call = message("Activate") << platformData;
    else call = message("ActivateAction") << launchAction << QVariant(QVariantList{argument}) << platformData;
    call.setAutoStartService(false);  // when the other has just ended, this start goes on
    const QDBusMessage answer = bus_.call(call, QDBus::Block, longestWait);
    if (QDBusError(answer).type() == QDBusError::NoReply) slowInstance_ = owner.arguments().value(0).toString();
    return answer.type() == QDBusMessage::ReplyMessage;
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
