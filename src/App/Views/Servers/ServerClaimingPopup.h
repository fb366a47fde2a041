#pragma once

#include <App/Popups/ModalDialog.h>

namespace TavuNet {
class TavuServer;
}

namespace Tavu {

enum class ServerClaimingPopupOutcome { Undefined = 0, ClaimNow = 1, ConnectAnyway = 2 };

/// Offers to make a server that belongs to nobody one of the user's (see `CanClaimServerAsync`).
class ServerClaimingPopup : public ModalDialog<ServerClaimingPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ TitleText CONSTANT)
    Q_PROPERTY(bool isClaimingServer READ IsClaimingServer NOTIFY isClaimingServerChanged)

public:
    explicit ServerClaimingPopup(std::shared_ptr<TavuNet::TavuServer> server) : server_(std::move(server)) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ServerClaimingPopup.qml"); }
    /// Dismissing the popup does not postpone the next offer, unlike `RemindMeLater`.
    bool CanBeDismissed() const override { return !isClaimingServer_; }

    QString TitleText() const;
    bool IsClaimingServer() const { return isClaimingServer_; }

    Q_INVOKABLE void ClaimServer();
    Q_INVOKABLE void RemindMeLater();

signals:
    void isClaimingServerChanged();

protected:
    void OnPopupOpening() override;
    ServerClaimingPopupOutcome GetOutcome() const override;

private:
    Async::Task<> ClaimAsync();
    /// False after a failure, which is logged.
    Async::Task<bool> TryClaimAsync();
    void SetClaiming(bool isClaiming);
    void Finish(ServerClaimingPopupOutcome outcome);

    const std::shared_ptr<TavuNet::TavuServer> server_;
    bool isClaimingServer_ = false;
    ServerClaimingPopupOutcome outcome_ = ServerClaimingPopupOutcome::Undefined;
};

}  // namespace Tavu
