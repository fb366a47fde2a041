#pragma once

#include "MusicPlayerPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

class MusicPlayer;

/// Shows the current song, by its cover or its lyrics, and the play queue. A page that opens while the user controls
/// another player is about the music there.
class MusicPlayerPage : public SuspendResumePage<MusicPlayerPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::Command* players READ Players CONSTANT)
    Q_PROPERTY(bool isQueueInFront READ IsQueueInFront WRITE SetQueueInFront NOTIFY isQueueInFrontChanged)

public:
    static constexpr auto Name = NavigationPage::MusicPlayerPage;

    MusicPlayerPage();

    std::vector<std::shared_ptr<PageFacet>> Facets() const override;
    bool IsRemoteControlPage() const override;
    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "player"}, {"type", "music"}}; }
    void OnNavigatedTo(NavigationMode mode) override;
    /// The music player is open already.
    Async::Task<> MusicAsync() override { co_return; }

    /// A narrow window shows either the player or the play queue. Going back leads from the queue to the player first.
    bool IsQueueInFront() const { return isQueueInFront_; }
    void SetQueueInFront(bool isInFront) {
        SetProperty(isQueueInFront_, isInFront, &MusicPlayerPage::isQueueInFrontChanged);
    }
    bool OnBackPress() override;

    // The buttons. They send the same orders as media keys and remote controls.

    Q_INVOKABLE void PlayPause();
    Q_INVOKABLE void SkipNext();
    Q_INVOKABLE void SkipPrevious();
    Q_INVOKABLE void StepForward();
    Q_INVOKABLE void StepBack();
    Q_INVOKABLE void ToggleShuffle();
    Q_INVOKABLE void ChangeRepeat();
    Q_INVOKABLE void Seek(double milliseconds);
    Q_INVOKABLE void SetVolume(int percent);
    Q_INVOKABLE void ToggleMute();

    /// Seeks to where this line of the lyrics begins; does nothing for a line without a time.
    Q_INVOKABLE void SeekToLyric(int line);
    Q_INVOKABLE void OpenArtist() { NavigateToAncestor("grandparentKey"); }
    Q_INVOKABLE void OpenAlbum() { NavigateToAncestor("parentKey"); }
    Q_INVOKABLE void PlayMusicVideo();
    /// Opens the menu for sharing the current song, beside the button at `place` in the window.
    Q_INVOKABLE void Share(const QRectF& place);

signals:
    void isQueueInFrontChanged();

protected:
    std::shared_ptr<PageDataSource> ProvideDataSource() override;
    void RegisterPageScope(Async::Scope& scope) override;

private:
    Command* Players() const { return players_.get(); }
    void NavigateToAncestor(const char* attribute);
    Async::Task<> NavigateToAncestorAsync(PlayQueue::Item track, QString address);
    void ShowArt();
    void ShowWait();
    Async::Task<> ShowWaitAsync(std::stop_token token);

    const std::shared_ptr<MusicPlayer> player_;
    const std::shared_ptr<Command> players_;
    bool isQueueInFront_ = false;
    std::optional<Async::Scope> wait_;      ///< while a song opens or buffers; none while music is heard
    std::optional<ProgressBarScope> busy_;  ///< the progress bar of `wait_`, once that is long enough to be noticed
};

}  // namespace Tavu
