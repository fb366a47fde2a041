#pragma once

#include <App/Popups/ModalDialog.h>
#include <Net/Devices/TavuConnection.h>

namespace Tavu {

/// Asks for the address of a media server, and adds it when one answers there. Its outcome is whether it did.
class ConnectionPopup : public ModalDialog<bool> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString action MEMBER action_ CONSTANT)
    Q_PROPERTY(QString host MEMBER host_ WRITE SetHost NOTIFY formChanged)
    Q_PROPERTY(QString port MEMBER port_ WRITE SetPort NOTIFY formChanged)
    Q_PROPERTY(bool isConnecting READ IsConnecting NOTIFY formChanged)
    Q_PROPERTY(bool canConnect READ CanConnect NOTIFY formChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY errorTextChanged)
    Q_PROPERTY(bool isPortWrong MEMBER isPortWrong_ NOTIFY errorTextChanged)

public:
    /// `serverId` is that of the server whose address it is; empty for any. The form begins with the address of
    /// `edited`, which stays as it is.
    explicit ConnectionPopup(QString action, QString serverId = {},
                             const std::shared_ptr<TavuNet::TavuConnection>& edited = nullptr);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ConnectionPopup.qml"); }
    bool CanBeDismissed() const override { return !isConnecting_; }

    void SetHost(const QString& host) { SetText(host_, host); }
    void SetPort(const QString& port) { SetText(port_, port); }
    bool IsConnecting() const { return isConnecting_; }
    /// There is something new to try.
    bool CanConnect() const;
    const QString& ErrorText() const { return errorText_; }

    Q_INVOKABLE void Connect();

signals:
    void formChanged();
    void errorTextChanged();

protected:
    bool GetOutcome() const override { return isAdded_; }

private:
    void SetText(QString& stored, const QString& text);
    void SetErrorText(const QString& text) { SetProperty(errorText_, text, &ConnectionPopup::errorTextChanged); }
    void SetConnecting(bool isConnecting);
    Async::Task<> ConnectAsync();

    const QString action_;
    const QString serverId_;
    QString host_;
    QString port_;
    QString startingHost_;
    QString startingPort_;
    QString errorText_;
    bool isPortWrong_ = false;
    bool isConnecting_ = false;
    bool isAdded_ = false;
};

}  // namespace Tavu
