#include "ConnectionPopup.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

ConnectionPopup::ConnectionPopup(QString action, QString serverId,
                                 const std::shared_ptr<TavuNet::TavuConnection>& edited)
    : action_(std::move(action)),
      serverId_(std::move(serverId)),
      port_(QString::number(TavuNet::TavuClient::DefaultPort)) {
    if (!edited) return;
    host_ = startingHost_ = edited->address.host();
    port_ = startingPort_ = QString::number(edited->address.port(80));
}

bool ConnectionPopup::CanConnect() const {
    const bool isNew = host_ != startingHost_ || port_ != startingPort_;
    return isNew && !host_.isEmpty() && !port_.isEmpty() && !isConnecting_;
}

void ConnectionPopup::SetText(QString& stored, const QString& text) {
    SetErrorText({});
    SetProperty(stored, text, &ConnectionPopup::formChanged);
}

void ConnectionPopup::SetConnecting(bool isConnecting) {
    SetProperty(isConnecting_, isConnecting, &ConnectionPopup::formChanged);
    emit canBeDismissedChanged();
}

void ConnectionPopup::Connect() {
    if (CanConnect()) TavuNet::LogExceptionIfFaulted(ConnectAsync());
}

Async::Task<> ConnectionPopup::ConnectAsync() {
    SetErrorText({});
    isPortWrong_ = false;
    SetConnecting(true);
    QString problem;
    try {
        co_await AddServerAddressAsync(host_, port_, serverId_, AppLifetimeStatus::Current()->CancellationToken());
        isAdded_ = true;
        Close();
    } catch (const WrongPortException& failure) {
        isPortWrong_ = true;
        problem = failure.what();
    } catch (const std::exception& failure) {
        if (!TavuNet::IsOperationCanceledException(std::current_exception())) problem = failure.what();
    }
    SetConnecting(false);
    SetErrorText(problem);
}

}  // namespace Tavu
