#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/MediaTypeDataSource.h>
#include <App/Popups/ModalDialog.h>

namespace Tavu {

/// What the controlled player plays, a line for each kind of media. The outcome is the kind that the user wants to
/// control; none when he does not, or has disconnected.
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
    /// The player says that it plays something, though the server may still have to tell what.
    bool IsActive() const;
    const std::shared_ptr<Lines>& NowPlaying() const { return nowPlaying_; }

    Q_INVOKABLE void JumpTo(Tavu::MediaTypeDataSource* line);
    /// Takes as long as the player needs to hear of it.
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
