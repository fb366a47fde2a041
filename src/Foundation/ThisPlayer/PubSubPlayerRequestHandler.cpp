#include "PubSubPlayerRequestHandler.h"

#include "PlayerRequestHandler.h"

#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <Net/TavuException.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log relayLog{"PubSubPlayerRequestHandler"};

PlayerCommand ToPlayerCommand(const TavuPubSubCommand& command) {
    PlayerCommand result{.path = command.path,
                         .query = command.query,
                         .headers = {{TavuHeaders::XTavuClientIdentifier, command.clientIdentifier.toUtf8()},
                                     {TavuHeaders::XTavuDeviceName, command.deviceName.toUtf8()},
                                     {TavuHeaders::XTavuTargetClientIdentifier,
                                      TavuDefaultHttpHeaders::Current().clientIdentifier.toUtf8()}},
                         .isAnswerSecure = IsHttpsScheme(ParseAddress(command.replyEndpoint))};
    result.query.Set("commandID", command.commandId);
    result.query.Set(TavuHeaders::XTavuClientIdentifier, command.clientIdentifier);
    return result;
}

/// What the controller gets: the body of a successful answer, or an error document.
QByteArray ToReply(const TavuHttpAnswer& answer) {
    if (answer.statusCode >= 200 && answer.statusCode <= 299)
        return answer.body ? answer.body->readAll() : QByteArray();
    const QString reason = EscapeDataString(QString::fromLatin1(StandardReason(answer.statusCode)));
    return QStringLiteral("\uFEFF<Response code=\"%1\" status=\"%2\" />").arg(answer.statusCode).arg(reason).toUtf8();
}

/// The controller chose the address, so the address is checked, and the controller learns nothing about its response.
Async::Task<> SendReplyAsync(QString endpoint, QByteArray reply) {
    try {
        const Referrer controller{.address = MyTavuHosts::MyTavuPubSubUrl(), .place = NetworkPlace::HomeNetwork};
        if (!MayLeadTo(controller, endpoint)) throw TavuException("Invalid address");
        const TavuHttpClient client{.timeout = Timeouts::SendCompanionTimeline};
        const auto response = co_await client.SendAsync(
            {.method = HttpVerb::Post, .url = ParseAddress(endpoint), .postData = ToDevice(reply)});
        co_await response->ThrowIfUnsuccessfulAsync();
    } catch (const TavuException&) {
        relayLog.Failed("sending reply to {0}", endpoint);
    }
}

}  // namespace

void PubSubPlayerRequestHandler::SetIsRunning(bool isRunning) {
    if (isRunning == IsRunning()) return;
    if (isRunning)
        subscription_ = connect(&client_, &MyTavuPubSubClient::messageReceived, this, [this](const auto& message) {
            if (message.command == TavuPubSubCommandId::ProcessRemoteControlCommand)
                LogExceptionIfFaulted(ProcessAsync(message));
        });
    else disconnect(std::exchange(subscription_, {}));
}

Async::Task<> PubSubPlayerRequestHandler::ProcessAsync(TavuPubSubMessage message) {
    if (message.children.empty()) {
        relayLog.Error("Received an invalid message without a command");
        co_return;
    }
    const TavuPubSubCommand command = message.children.front();
    TavuHttpAnswer answer(400);
    if (message.children.size() == 1) answer = co_await player_->HandleRequestAsync(ToPlayerCommand(command));
    else relayLog.Error("Received message with unexpected number of child items");
    if (!command.replyEndpoint.isEmpty()) co_await SendReplyAsync(command.replyEndpoint, ToReply(answer));
}

}  // namespace Tavu
