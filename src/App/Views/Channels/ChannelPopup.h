#pragma once

#include <App/Popups/ModalDialog.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Describes a channel of the channel store, and installs, updates or uninstalls it on its server. The outcome is the
/// channel if the user wants to open it, else null. The popup also shows the result of an installation that began in a
/// former popup of the same channel.
class ChannelPopup : public ModalDialog<std::shared_ptr<TavuNet::TavuItem>> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString image READ Image CONSTANT)
    Q_PROPERTY(QString summary READ Summary CONSTANT)
    Q_PROPERTY(bool isInstalled READ IsInstalled NOTIFY changed)
    Q_PROPERTY(bool canJumpTo READ CanJumpTo NOTIFY changed)
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY changed)
    // The server's answer to the last action, as an error or as a result; both may be empty.
    Q_PROPERTY(QString error MEMBER error_ NOTIFY changed)
    Q_PROPERTY(QString result MEMBER result_ NOTIFY changed)

public:
    explicit ChannelPopup(std::shared_ptr<TavuNet::TavuItem> channel);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Channels/ChannelPopup.qml"); }
    /// Stays open while an action is running, to show the server's answer.
    bool IsLightDismissEnabled() const override { return !isBusy_; }

    QString Title() const { return channel_->GetTitle(); }
    QString Image() const;
    QString Summary() const { return channel_->Get("summary"); }
    /// Stored in the item, so that the tiles of the channel show it, too.
    bool IsInstalled() const { return channel_->GetBoolean("installed"); }
    /// A channel is opened by its identifier, which only addresses like this contain.
    bool CanJumpTo() const { return IsInstalled() && channel_->Address().contains("com.tavuapp.plugins"); }
    bool IsBusy() const { return isBusy_; }

    // While an action is running, others are ignored. It continues when the popup is closed.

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
