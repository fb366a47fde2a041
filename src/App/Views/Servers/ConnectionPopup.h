#pragma once

#include <App/Popups/FormPopup.h>
#include <Net/Devices/TavuConnection.h>
#include <Net/Devices/TavuServer.h>

namespace Tavu {

/// Asks for the address of a media server, and adds the server when it answers there. The outcome is the server, so
/// that the caller can lead the user to it; null when there is none, or when it is new and cannot be used.
class ConnectionPopup : public ModalDialog<std::shared_ptr<TavuNet::TavuServer>, FormPopup> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString action MEMBER action_ CONSTANT)
    Q_PROPERTY(QString host MEMBER host_ WRITE SetHost NOTIFY formChanged)
    Q_PROPERTY(QString port MEMBER port_ WRITE SetPort NOTIFY formChanged)
    Q_PROPERTY(bool isPortWrong MEMBER isPortWrong_ NOTIFY errorTextChanged)

public:
    /// `serverId` is that of the server whose address it is; empty for any. The form begins with the address of
    /// `edited`, which stays as it is.
    explicit ConnectionPopup(QString action, QString serverId = {},
                             const std::shared_ptr<TavuNet::TavuConnection>& edited = nullptr);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ConnectionPopup.qml"); }

    void SetHost(const QString& host) {
        if (SetField(host_, host)) claimedId_.clear();
    }
    void SetPort(const QString& port) {
        if (SetField(port_, port)) claimedId_.clear();
    }

protected:
    /// Whether both fields are filled in, and differ from the edited address.
    bool IsComplete() const override;
    Async::Task<> SendAsync() override;
    std::shared_ptr<TavuNet::TavuServer> GetOutcome() const override { return server_; }

private:
    const QString action_;
    const QString serverId_;
    QString claimedId_;  ///< the server that is there without proof; the user confirms it by sending the form again
    QString host_;
    QString port_;
    QString startingHost_;
    QString startingPort_;
    bool isPortWrong_ = false;
    std::shared_ptr<TavuNet::TavuServer> server_;
};

}  // namespace Tavu
