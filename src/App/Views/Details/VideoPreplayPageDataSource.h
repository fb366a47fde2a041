#pragma once

#include "ItemRatings.h"
#include "StreamSelector.h"
#include "WatchedStatusDataSource.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Model/Items/ItemProgressDataSource.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

struct VideoPreplayPageState : PageDataSourceState {
    TavuNet::TavuContainerState container;
    int defaultMediaId = 0;
    QString origin;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Container", container);
        saved("DefaultMediaId", defaultMediaId);
        saved("Origin", origin);
    }
};

/// A film or an episode before it plays: what it is, and which version of it plays with which sound and subtitles. What
/// the user was shown of it on his way here is there at once. Main thread only.
class VideoPreplayPageDataSource : public Tavu::PageDataSource, public ITavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString summary READ Summary NOTIFY propertiesChanged)
    Q_PROPERTY(QString runtime READ Runtime NOTIFY propertiesChanged)
    Q_PROPERTY(QString director READ Director NOTIFY propertiesChanged)
    Q_PROPERTY(QString writer READ Writer NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(QString contentRating READ ContentRating NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList mediaFlags READ MediaFlags NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPlayable READ IsPlayable NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ItemRatings* ratings READ Ratings CONSTANT)
    Q_PROPERTY(Tavu::ItemProgressDataSource* itemProgress READ ItemProgress NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::StreamSelector* audio READ Audio CONSTANT)
    Q_PROPERTY(Tavu::StreamSelector* subtitles READ Subtitles CONSTANT)

public:
    /// One that can be played, and how people tell it from the others: "Director's cut, 1080p, 8 Mbps".
    struct Version {
        QString title;
        std::shared_ptr<TavuNet::TavuItem> item;  ///< that of the page, or its copy on this device
        std::shared_ptr<TavuNet::TavuMedia> media;
    };

    /// Null before the page was opened with one.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    void OnPropertiesChanged() override;

    // What the server says of it.

    QString Title() const;
    QString Summary() const;
    /// "2 hour, 5 min"
    QString Runtime() const;
    QString Director() const;
    QString Writer() const;
    /// The file is there, as far as anybody knows.
    bool IsPlayable() const;

    // Pictures, by the names that `Picture.source` takes.

    QString Image() const;
    QString Glyph() const;
    QString ContentRating() const;
    QStringList MediaFlags() const;

    ItemRatings* Ratings() const { return ratings_.get(); }
    /// Null without an item.
    ItemProgressDataSource* ItemProgress() const { return itemProgress_.get(); }
    WatchedStatusDataSource& WatchedStatus() const { return *watchedStatus_; }
    StreamSelector* Audio() const { return audio_.get(); }
    StreamSelector* Subtitles() const { return subtitles_.get(); }

    /// What the item came in, alone; null until the page is loaded.
    const std::shared_ptr<TavuNet::TavuContainer>& Container() const { return container_; }
    /// Those of the server, and then what lies on this device.
    const std::vector<Version>& Versions() const { return versions_; }
    /// Where the user opened the page: a word of the usage metrics.
    const QString& Origin() const { return origin_; }

    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    /// A failure is only logged: the page still has what it had.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnResumedState() override;

    /// Shows them on the player that the user controls.
    void MirrorDetails();

protected:
    void SaveState(VideoPreplayPageState& state) const;
    bool RestoreState(const VideoPreplayPageState& state);

    /// Empty without an item.
    QString Attribute(std::string_view name) const { return item_ ? item_->Get(name) : QString(); }
    QString Badge(std::string_view attribute) const;

    void RegisterPageAndSubPageScope(Async::Scope& scope) override;

private:
    void SetItem(std::shared_ptr<TavuNet::TavuItem> item);
    QString JoinTags(std::string_view className) const;
    Async::Task<> LoadItemDataAsync(std::stop_token token);
    Async::Task<> ChooseDefaultMediaAsync(std::stop_token token);
    Async::Task<> RetrieveVersionsAsync(std::stop_token token);
    void ShowStreams();
    void OnItemStreamChanged(const EventManager::Item& item, TavuNet::TavuStreamType type);
    void ShowBackgroundArt();

    std::shared_ptr<TavuNet::TavuItem> item_;
    std::shared_ptr<TavuNet::TavuContainer> container_;
    Version default_;  ///< what plays unless the user chooses. Nothing until the page is loaded, and without files
    std::vector<Version> versions_;
    QString origin_;

    const std::shared_ptr<ItemRatings> ratings_ = Async::Make<ItemRatings>();
    std::shared_ptr<ItemProgressDataSource> itemProgress_;
    const std::shared_ptr<WatchedStatusDataSource> watchedStatus_ = Async::Make<WatchedStatusDataSource>();
    const std::shared_ptr<StreamSelector> audio_ = Async::Make<StreamSelector>(*this, TavuNet::TavuStreamType::Audio);
    const std::shared_ptr<StreamSelector> subtitles_ =
        Async::Make<StreamSelector>(*this, TavuNet::TavuStreamType::Subtitle);
};

}  // namespace Tavu
