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

/// The playlists of a server. Their page shows all playlists of the primary server; the popup for adding items shows
/// those of the items' server to which they can be added. Main thread only.
class PlaylistPopupDataSource : public PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* videoPlaylists READ VideoList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* musicPlaylists READ MusicList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* activePlaylists READ ActivePlaylists NOTIFY propertiesChanged)
    // The messages for empty lists; null before the playlists are loaded, and for lists that are not empty.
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
    /// For the popup, where only one of the lists has playlists.
    ListModel* ActivePlaylists() const { return videoPlaylists_->IsEmpty() ? MusicList() : VideoList(); }

    /// Which tab of the page is selected.
    bool IsMusicActive() const { return activeMediaType_ == TavuNet::MediaType::Music; }
    void SetMusicActive(bool isActive);

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    /// Fails only if playlists were loaded before; these remain. The first failure is shown as the message of the
    /// lists.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    /// Loads the playlists to which `content` can be added: those of its media type, except smart playlists, whose
    /// content the server chooses.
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

    /// Loads all playlists, or only those of type `wanted` that are not smart.
    Async::Task<> LoadPlaylistListAsync(TavuNet::TavuClient::Pointer client,
                                        std::optional<TavuNet::PlaylistType> wanted, std::stop_token run);
    void Show(std::shared_ptr<TavuNet::TavuContainer> playlists, bool hasFailed = false);

    const std::shared_ptr<Playlists> videoPlaylists_ = Async::Make<Playlists>();
    const std::shared_ptr<Playlists> musicPlaylists_ = Async::Make<Playlists>();
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< null before the playlists are loaded
    Message videoPlaylistMessage_;
    Message musicPlaylistMessage_;
    TavuNet::MediaType activeMediaType_ = TavuNet::MediaType::Invalid;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
