#include "MyTavuPubSubClient.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Model/Document.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

namespace {

constexpr auto tag = "MyTavuPubSubClient";

}  // namespace

void MyTavuPubSubClient::Connect(const QString& deviceUuid, const MyTavuAccount& account) {
    if (IsConnected()) throw std::logic_error("Client is already connected!");
    const QUrl service = MyTavuHosts::MyTavuPubSubUrl();
    if (service.isEmpty() || !IsSecure(service)) return;  // the address contains the user's access token
    const QString path = QStringLiteral("/sub/eventsource/%1/%2").arg(account.id).arg(EscapeDataString(deviceUuid));
    const QString address = service.toString(QUrl::FullyEncoded | QUrl::StripTrailingSlash) + path;
    source_ =
        Async::Make<EventSource>(QUrl(ToFullUrl(address, {{TavuHeaders::XTavuToken, account.accessToken}})), clock_);
    connect(source_.get(), &EventSource::stateChanged, this, [id = account.id](EventSourceState state) {
        Log(tag).Info("TavuPortal pub/sub channel for account #{0}: {1}", id, EnumName(state));
    });
    connect(source_.get(), &EventSource::eventReceived, this, &MyTavuPubSubClient::OnEventReceived);
    source_->Start();
    emit isConnectedChanged(true);
}

void MyTavuPubSubClient::Disconnect() {
    if (!IsConnected()) return;
    Log(tag).Info("Disconnecting from TavuPortal pub/sub channel");
    const auto source = std::exchange(source_, nullptr);
    source->Stop();
    source->disconnect(this);
    emit isConnectedChanged(false);
}

void MyTavuPubSubClient::OnEventReceived(const ServerSentEvent& event) {
    if (event.data.isEmpty()) return;
    Log(tag).Verbose("{0}", event.ToString());
    std::optional<TavuPubSubMessage> message;
    try {
        message = TavuPubSubMessage::FromXml(event.data.toUtf8());
    } catch (const XmlException& failure) {
        Invariant::Assert(false,
                          fmt::format("{0} ({1}) parsing {2}", GetInnerExceptionChainText(std::current_exception()),
                                      failure.what(), event.data.toStdString()));
        return;
    }
    emit messageReceived(*message);
}

}  // namespace TavuNet
