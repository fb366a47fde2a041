#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/PageDataSource.h>
#include <App/Pages/PlayCommands/IPlaylistEditor.h>
#include <App/Popups/ModelessMessage.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

struct PlaylistPageState : PageDataSourceState {
    TavuNet::MediaType activeMediaType = TavuNet::MediaType::Invalid;
    TavuNet::TavuContainerState musicPlaylists;
    TavuNet::TavuContainerState videoPlaylists;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("ActiveMediaType", activeMediaType);
        saved("MusicPlaylists", musicPlaylists);
        saved("VideoPlaylists", videoPlaylists);
    }
};

/// The playlists of the primary server, on their page; or of another one those that take what the user wants to add.
/// Main thread only.
class PlaylistPopupDataSource : public PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* videoPlaylists READ VideoList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* musicPlaylists READ MusicList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* activePlaylists READ ActivePlaylists NOTIFY propertiesChanged)
    // What an empty list says; null for others, and as long as nobody knows.
    Q_PROPERTY(Tavu::ModelessMessageDataSource* videoPlaylistMessage READ VideoMessage NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ModelessMessageDataSource* musicPlaylistMessage READ MusicMessage NOTIFY propertiesChanged)
    Q_PROPERTY(bool isMusicActive READ IsMusicActive WRITE SetMusicActive NOTIFY isMusicActiveChanged)

public:
    using Playlists = ObservableCollection<DetailedItemDataSourceBase>;

    using State = PlaylistPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    const Playlists& VideoPlaylists() const { return *videoPlaylists_; }
    const Playlists& MusicPlaylists() const { return *musicPlaylists_; }
    /// For who shows only one.
    ListModel* ActivePlaylists() const { return videoPlaylists_->IsEmpty() ? MusicList() : VideoList(); }

    /// Which list the page shows.
    bool IsMusicActive() const { return activeMediaType_ == TavuNet::MediaType::Music; }
    void SetMusicActive(bool isActive);

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    /// Fails only when there are lists already, which stay then.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    /// The playlists that can take it; smart ones fill themselves.
    Async::Task<> LoadForContentAsync(const PlaylistContent& content);

    void OnNavigatedTo(NavigationMode mode) override;

signals:
    void isMusicActiveChanged();

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
    void SetBreadcrumbs() override;

private:
    using Message = std::shared_ptr<ModelessMessageDataSource>;

    ListModel* VideoList() const { return videoPlaylists_.get(); }
    ListModel* MusicList() const { return musicPlaylists_.get(); }
    ModelessMessageDataSource* VideoMessage() const { return videoPlaylistMessage_.get(); }
    ModelessMessageDataSource* MusicMessage() const { return musicPlaylistMessage_.get(); }

    /// All, or only those of a type that can be added to.
    Async::Task<> LoadPlaylistListAsync(TavuNet::TavuClient::Pointer client,
                                        std::optional<TavuNet::PlaylistType> wanted, std::stop_token run);
    void Show(std::shared_ptr<TavuNet::TavuContainer> playlists, bool hasFailed = false);

    const std::shared_ptr<Playlists> videoPlaylists_ = Async::Make<Playlists>();
    const std::shared_ptr<Playlists> musicPlaylists_ = Async::Make<Playlists>();
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< null before the first answer
    Message videoPlaylistMessage_;
    Message musicPlaylistMessage_;
    TavuNet::MediaType activeMediaType_ = TavuNet::MediaType::Invalid;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
