#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Popups/ModalDialog.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>

#include <variant>

namespace Tavu {

/// A line in the list of players.
class PlayerPickerItemDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)

public:
    explicit PlayerPickerItemDataSource(RemotePlayer player) : player_(std::move(player)) {}

    const RemotePlayer& Player() const { return player_; }
    /// For a player that the network search has found again.
    void SetPlayer(RemotePlayer player) { player_ = std::move(player); }

    QString Title() const { return player_->name; }
    /// The kind of player, or the text that it is connecting.
    QString Subtitle() const;
    void SetConnecting(bool isConnecting);

private:
    RemotePlayer player_;
    bool isConnecting_ = false;
};

/// The list of players in the network, from which the user selects one. It is updated while the popup is open. The
/// popup closes as soon as the player is connected; by then `HandOver` may still be moving playback to it.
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

    /// Connects to the player. When that fails, the user reads why and may choose again.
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
