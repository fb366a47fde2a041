#pragma once

#include <App/Model/Items/ItemProgressDataSource.h>
#include <App/Views/Details/StreamSelector.h>
#include <App/Views/Details/TavuItemPageDataSource.h>

namespace Tavu {

struct VideoPreplayPageState : TavuItemPageState {
    int defaultMediaId = 0;

    void Members(TavuNet::Saved& saved) {
        TavuItemPageState::Members(saved);
        saved("DefaultMediaId", defaultMediaId);
    }
};

/// The data of a film's or episode's page, with the versions of the video and the selected audio stream and subtitles.
/// Main thread only.
class VideoPreplayPageDataSource : public Tavu::TavuItemPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString runtime READ Runtime NOTIFY propertiesChanged)
    Q_PROPERTY(QString director READ Director NOTIFY propertiesChanged)
    Q_PROPERTY(QString writer READ Writer NOTIFY propertiesChanged)
    Q_PROPERTY(QString contentRating READ ContentRating NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList mediaFlags READ MediaFlags NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ItemProgressDataSource* itemProgress READ ItemProgress NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::StreamSelector* audio READ Audio CONSTANT)
    Q_PROPERTY(Tavu::StreamSelector* subtitles READ Subtitles CONSTANT)

public:
    /// A playable version of the video, with a title that distinguishes it from the others: "Director's cut, 1080p".
    struct Version {
        QString title;
        std::shared_ptr<TavuNet::TavuItem> item;  ///< the item of the page, or its copy on this device
        std::shared_ptr<TavuNet::TavuMedia> media;
    };

    void OnPropertiesChanged() override;

    /// "2 hour, 5 min"
    QString Runtime() const;
    QString Director() const;
    QString Writer() const;
    /// False when the server has reported that the file is missing.
    bool IsPlayable() const;

    // Badges.
    QString ContentRating() const { return Badge("contentRating"); }
    QStringList MediaFlags() const;

    /// How far the user has watched the video; null without an item.
    ItemProgressDataSource* ItemProgress() const { return itemProgress_.get(); }
    StreamSelector* Audio() const { return audio_.get(); }
    StreamSelector* Subtitles() const { return subtitles_.get(); }
    /// The versions on the server, followed by the copies on this device.
    const std::vector<Version>& Versions() const { return versions_; }

    void OnResumedState() override;

protected:
    using TavuItemPageDataSource::TavuItemPageDataSource;

    Async::Task<> LoadItemAsync(std::stop_token token) override;
    void SetItem(std::shared_ptr<TavuNet::TavuItem> item) override;
    ImageAttributes ArtAttributes() const override;
    void SaveState(VideoPreplayPageState& state) const;
    bool RestoreState(const VideoPreplayPageState& state);

    void RegisterPageAndSubPageScope(Async::Scope& scope) override;

private:
    QString JoinTags(std::string_view className) const;
    Async::Task<> ChooseDefaultMediaAsync(std::stop_token token);
    Async::Task<> RetrieveVersionsAsync(std::stop_token token);
    void ShowStreams();
    void OnItemStreamChanged(const EventManager::Item& item, TavuNet::TavuStreamType type);

    Version default_;  ///< plays unless the user chooses another; empty until loaded, and without files
    std::vector<Version> versions_;
    std::shared_ptr<ItemProgressDataSource> itemProgress_;
    const std::shared_ptr<StreamSelector> audio_ = Async::Make<StreamSelector>(*this, TavuNet::TavuStreamType::Audio);
    const std::shared_ptr<StreamSelector> subtitles_ =
        Async::Make<StreamSelector>(*this, TavuNet::TavuStreamType::Subtitle);
};

}  // namespace Tavu
