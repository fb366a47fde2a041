#pragma once

#include "VideoPreplayPageDataSource.h"

#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Views/Details/ExtraDataSource.h>

#include <QUrl>

namespace Tavu {

/// A member of the cast.
class CastDataSource : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString name READ Name CONSTANT)
    Q_PROPERTY(QString role READ Role CONSTANT)
    Q_PROPERTY(QString initials READ Initials CONSTANT)
    Q_PROPERTY(QString image READ Image CONSTANT)

public:
    CastDataSource(std::shared_ptr<TavuNet::TavuItem> film, TavuNet::TavuTag tag)
        : film_(std::move(film)), tag_(std::move(tag)) {}

    QString Name() const { return tag_.Value(); }
    QString Role() const { return tag_.Get("role"); }
    /// Shown when there is no picture.
    QString Initials() const;
    QString Image() const;

private:
    const std::shared_ptr<TavuNet::TavuItem> film_;
    const TavuNet::TavuTag tag_;
};

/// A review of a film.
class ReviewDataSource : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString author READ Author CONSTANT)
    Q_PROPERTY(QString source READ Source CONSTANT)
    Q_PROPERTY(QString text READ Text CONSTANT)
    Q_PROPERTY(QString glyph READ Glyph CONSTANT)

public:
    explicit ReviewDataSource(TavuNet::TavuTag tag) : tag_(std::move(tag)) {}

    QString Author() const { return tag_.Value(); }
    /// The newspaper or website.
    QString Source() const { return tag_.Get("source"); }
    QString Text() const { return tag_.Get("text"); }
    /// A thumb up or down.
    QString Glyph() const { return ToReviewGlyph(tag_.Get("image")); }
    /// The address of the whole review; invalid when there is none.
    QUrl Link() const;

private:
    const TavuNet::TavuTag tag_;
};

struct MoviePageState : VideoPreplayPageState {
    TavuNet::TavuContainerState extras;

    void Members(TavuNet::Saved& saved) {
        VideoPreplayPageState::Members(saved);
        saved("Extras", extras);
    }
};

/// The data of a film's page. Cast, extras, reviews and related items come from a second request, and the page counts
/// as loaded without them.
class MoviePageDataSource : public Tavu::VideoPreplayPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString year READ Year NOTIFY propertiesChanged)
    Q_PROPERTY(QString genre READ Genre NOTIFY propertiesChanged)
    Q_PROPERTY(QString studio READ Studio NOTIFY propertiesChanged)
    Q_PROPERTY(bool isFilm READ IsFilm NOTIFY propertiesChanged)
    Q_PROPERTY(QString castText READ CastText NOTIFY extrasChanged)
    Q_PROPERTY(Tavu::ListModel* cast READ CastList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* extras READ ExtraList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* reviews READ ReviewList CONSTANT)
    Q_PROPERTY(Tavu::ListModel* relatedHubs READ RelatedHubList CONSTANT)
    Q_PROPERTY(bool haveExtrasFailed READ HaveExtrasFailed NOTIFY extrasChanged)
    /// The selected tab of a narrow window. It is stored here to survive leaving the page.
    Q_PROPERTY(int selectedPivotIndex MEMBER selectedPivotIndex_ NOTIFY selectedPivotIndexChanged)

public:
    MoviePageDataSource() : VideoPreplayPageDataSource("movie") {}

    using State = MoviePageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    QString Year() const { return Attribute("year"); }
    /// The first two genres.
    QString Genre() const;
    /// The address of the studio's badge.
    QString Studio() const { return Badge("studio"); }
    /// Films have a poster; clips and home videos have a still with an aspect ratio of 16:9.
    bool IsFilm() const;
    QString CastText() const;

    ListModel* CastList() const { return cast_.get(); }
    /// All extras except the trailer, which has its own button.
    ListModel* ExtraList() const { return extras_.get(); }
    ListModel* ReviewList() const { return reviews_.get(); }
    ListModel* RelatedHubList() const { return relatedHubs_.get(); }
    std::vector<ListModel*> ItemLists() const override;
    /// The items of `ExtraList` as a container, which can be played.
    std::shared_ptr<TavuNet::TavuContainer> ExtrasContainer() const;

    bool HaveExtrasFailed() const { return haveExtrasFailed_; }
    /// Loads cast, extras, reviews and related items, also again after a failure.
    Q_INVOKABLE void LoadExtras();

    void OnResumedState() override;

signals:
    void extrasChanged();
    void selectedPivotIndexChanged();

protected:
    Async::Task<> LoadItemAsync(std::stop_token token) override;
    void SetBreadcrumbs() override;

private:
    Async::Task<> LoadMovieExtrasAsync(std::stop_token token);
    void ShowExtras(std::shared_ptr<TavuNet::TavuContainer> container);
    void ShowVideos(const TavuNet::TavuItem& film);
    void ShowRelated(const TavuNet::TavuItem& film);

    const std::shared_ptr<ObservableCollection<CastDataSource>> cast_ =
        Async::Make<ObservableCollection<CastDataSource>>();
    const std::shared_ptr<ObservableCollection<ExtraDataSource>> extras_ =
        Async::Make<ObservableCollection<ExtraDataSource>>();
    const std::shared_ptr<ObservableCollection<ReviewDataSource>> reviews_ =
        Async::Make<ObservableCollection<ReviewDataSource>>();
    const std::shared_ptr<TavuHubs> relatedHubs_ = Async::Make<TavuHubs>();
    std::shared_ptr<TavuNet::TavuContainer> extrasContainer_;  ///< the answer to the second request
    bool haveExtrasFailed_ = false;
    bool areExtrasFromLastRun_ = false;  ///< the films among them may have been watched since
    int selectedPivotIndex_ = 0;
    Async::Latest extrasLoad_{Token()};
};

}  // namespace Tavu
