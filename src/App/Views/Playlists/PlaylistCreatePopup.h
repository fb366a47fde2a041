#pragma once

#include "PlaylistAddition.h"

#include <App/Popups/ModalDialog.h>

#include <variant>

namespace Tavu {

/// Asks for the name of a new playlist. Closes when all chosen items were added to it.
class PlaylistCreatePopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::PlaylistAddition* addition READ Addition CONSTANT)

public:
    explicit PlaylistCreatePopup(std::shared_ptr<PlaylistAddition> addition) : addition_(std::move(addition)) {
        connect(addition_.get(), &PlaylistAddition::completed, this, &PlaylistCreatePopup::CloseByItself);
    }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Playlists/PlaylistCreatePopup.qml"); }

private:
    PlaylistAddition* Addition() const { return addition_.get(); }

    const std::shared_ptr<PlaylistAddition> addition_;
};

}  // namespace Tavu
