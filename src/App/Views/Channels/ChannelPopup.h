#pragma once

#include <App/Popups/ModalDialog.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// What can be known of a channel in a store, and done with it on its server. The outcome is the channel when the user
/// wants to go there, else null. Who closes it during an installation and opens it again sees how that ends.
class ChannelPopup : public ModalDialog<std::shared_ptr<TavuNet::TavuItem>> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString image READ Image CONSTANT)
    Q_PROPERTY(QString summary READ Summary CONSTANT)
    Q_PROPERTY(bool isInstalled READ IsInstalled NOTIFY changed)
    Q_PROPERTY(bool canJumpTo READ CanJumpTo NOTIFY changed)
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY changed)
    // What the server said to the last action; empty while there is nothing to say.
    Q_PROPERTY(QString error MEMBER error_ NOTIFY changed)
    Q_PROPERTY(QString result MEMBER result_ NOTIFY changed)

public:
    explicit ChannelPopup(std::shared_ptr<TavuNet::TavuItem> channel);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Channels/ChannelPopup.qml"); }
    /// What the server says to an action appears here.
    bool IsLightDismissEnabled() const override { return !isBusy_; }

    QString Title() const { return channel_->GetTitle(); }
    QString Image() const;
    QString Summary() const { return channel_->Get("summary"); }
    /// The item says so, which the tiles show, too.
    bool IsInstalled() const { return channel_->GetBoolean("installed"); }
    /// It goes by its identifier, which only such addresses have.
    bool CanJumpTo() const { return IsInstalled() && channel_->Address().contains("com.tavuapp.plugins"); }
    bool IsBusy() const { return isBusy_; }

    // While one of these runs, others are ignored. Who closes the popup lets it go on.

    Q_INVOKABLE void Install() { Perform("install"); }
    Q_INVOKABLE void Update() { Perform("update"); }
    Q_INVOKABLE void Uninstall() { Perform("uninstall"); }
    Q_INVOKABLE void JumpTo();

signals:
    void changed();

protected:
    std::shared_ptr<TavuNet::TavuItem> GetOutcome() const override { return isWanted_ ? channel_ : nullptr; }

private:
    void Perform(const QString& action);
    Async::Task<> PerformAsync(QString action);
    void Show(bool isBusy, const QString& error, const QString& result);

    const std::shared_ptr<TavuNet::TavuItem> channel_;
    bool isWanted_ = false;
    bool isBusy_ = false;
    QString error_;
    QString result_;
};

}  // namespace Tavu
