#pragma once

#include "PlaylistAddition.h"
#include "PlaylistPopupDataSource.h"

#include <App/Popups/ModalDialog.h>

namespace Tavu {

enum class PlaylistPopupOutcome { Close = 0, CreatePlaylist = 1 };

/// Asks to which playlist the chosen items are to be added. Closes when they were added.
class PlaylistPopup : public ModalDialog<PlaylistPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::PlaylistPopupDataSource* dataSource READ DataSource CONSTANT)
    Q_PROPERTY(Tavu::PlaylistAddition* addition READ Addition CONSTANT)

public:
    PlaylistPopup(std::shared_ptr<PlaylistPopupDataSource> dataSource, std::shared_ptr<PlaylistAddition> addition)
        : dataSource_(std::move(dataSource)), addition_(std::move(addition)) {
        connect(addition_.get(), &PlaylistAddition::completed, this, &PlaylistPopup::CloseByItself);
    }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Playlists/PlaylistPopup.qml"); }
    bool IsLightDismissEnabled() const override { return true; }
    SizingMode Sizing() const override { return SizingMode::NonFullscreen; }

    /// Closes this popup, so that the one for a new playlist can open.
    Q_INVOKABLE void CreatePlaylist() {
        outcome_ = PlaylistPopupOutcome::CreatePlaylist;
        addition_->ForgetError();
        Close();
    }

protected:
    PlaylistPopupOutcome GetOutcome() const override { return outcome_; }

private:
    PlaylistPopupDataSource* DataSource() const { return dataSource_.get(); }
    PlaylistAddition* Addition() const { return addition_.get(); }

    const std::shared_ptr<PlaylistPopupDataSource> dataSource_;
    const std::shared_ptr<PlaylistAddition> addition_;
    PlaylistPopupOutcome outcome_ = PlaylistPopupOutcome::Close;
};

}  // namespace Tavu
