#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/MediaTypeDataSource.h>
#include <App/Popups/ModalDialog.h>

namespace Tavu {

/// Shows what the selected player plays, a line for each kind of media. The outcome is the kind that the user wants to
/// control; none when the user has only closed the popup or disconnected the player.
class SelectedPlayerPopup : public ModalDialog<std::optional<TavuNet::MediaType>> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(bool isActive READ IsActive NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* nowPlaying READ PlayingList CONSTANT)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ ProgressBar CONSTANT)

public:
    using Lines = ObservableCollection<MediaTypeDataSource>;

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Players/SelectedPlayerPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::NonFullscreen; }
    bool IsLightDismissEnabled() const override { return true; }

    QString Title() const;
    /// Whether the player reports that it plays something. The lines may come later, since their items come from the
    /// server.
    bool IsActive() const;

    Q_INVOKABLE void JumpTo(Tavu::MediaTypeDataSource* line);
    /// Disconnects the player. Ends when the player has been told.
    Q_INVOKABLE void Disconnect();

protected:
    void OnPopupOpening() override;
    std::optional<TavuNet::MediaType> GetOutcome() const override { return jumpTo_; }

private:
    ListModel* PlayingList() const { return nowPlaying_.get(); }
    ReferenceCountedProgressBar* ProgressBar() const { return progressBar_.get(); }
    void Refresh();
    Async::Task<> DisconnectAsync();

    const std::shared_ptr<Lines> nowPlaying_ = Async::Make<Lines>();
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    std::optional<TavuNet::MediaType> jumpTo_;
};

}  // namespace Tavu
