#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Popups/ModalDialog.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>

#include <variant>

namespace Tavu {

/// A player to choose.
class PlayerPickerItemDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)

public:
    explicit PlayerPickerItemDataSource(RemotePlayer player) : player_(std::move(player)) {}

    const RemotePlayer& Player() const { return player_; }
    /// For when it was found anew.
    void SetPlayer(RemotePlayer player) { player_ = std::move(player); }

    QString Title() const { return player_->name; }
    /// What kind of player it is, or that it is being asked.
    QString Subtitle() const;
    void SetConnecting(bool isConnecting);

private:
    RemotePlayer player_;
    bool isConnecting_ = false;
};

/// Where to play. The list follows the network while it is open. It closes as soon as a player is controlled; the page
/// hears of that by `OnSelectedPlayerChanged`, and may still be busy with it then.
class PlayerPickerPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::ListModel* players READ PlayerList CONSTANT)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ ProgressBar CONSTANT)

public:
    using Players = ObservableCollection<PlayerPickerItemDataSource>;

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Players/PlayerPickerPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::NonFullscreen; }
    bool IsLightDismissEnabled() const override { return true; }

    const std::shared_ptr<Players>& GetPlayers() const { return players_; }
    /// When it does not answer, the user is told and may choose again.
    Q_INVOKABLE void Choose(Tavu::PlayerPickerItemDataSource* player);

protected:
    void OnPopupOpening() override;

private:
    ListModel* PlayerList() const { return players_.get(); }
    ReferenceCountedProgressBar* ProgressBar() const { return progressBar_.get(); }
    void Refresh();
    Async::Task<> ConnectAsync(std::shared_ptr<PlayerPickerItemDataSource> chosen);

    const std::shared_ptr<Players> players_ = Async::Make<Players>();
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
};

}  // namespace Tavu
