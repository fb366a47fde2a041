#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// An item that the user can choose when a video has ended.
class PostPlayItem : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString episode READ Episode CONSTANT)
    Q_PROPERTY(QString subtitle READ Subtitle CONSTANT)
    Q_PROPERTY(QString episodeName READ EpisodeName CONSTANT)
    Q_PROPERTY(QString summary READ Summary CONSTANT)
    Q_PROPERTY(QString image READ Image CONSTANT)
    Q_PROPERTY(QString coverArt READ CoverArt CONSTANT)
    Q_PROPERTY(QString backgroundImage READ BackgroundImage CONSTANT)

public:
    using TavuItemDataSource::TavuItemDataSource;

    /// The title of the item, or of the show for an episode.
    QString Title() const;
    /// "S2 · E5"; empty for anything else than an episode.
    QString Episode() const;
    /// The number of an episode, and the date when the item was first released.
    QString Subtitle() const;
    QString EpisodeName() const { return Item()->IsEpisodeItem() ? Item()->Get("title") : QString(); }
    QString Summary() const { return Item()->Get("summary"); }
    QString Image() const;
    QString CoverArt() const;  ///< the poster of the season
    QString BackgroundImage() const;
};

/// The screen after a video of a queue: the video that has ended, the next one, and suggestions.
class PostPlayDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isShowing READ IsShowing NOTIFY isShowingChanged)
    Q_PROPERTY(Tavu::PostPlayItem* previousItem READ PreviousItem CONSTANT)
    Q_PROPERTY(Tavu::PostPlayItem* nextItem READ NextItem CONSTANT)
    Q_PROPERTY(Tavu::ListModel* suggestions READ Suggestions CONSTANT)
    Q_PROPERTY(bool hasCountdown READ HasCountdown NOTIFY isShowingChanged)
    Q_PROPERTY(bool hasPlayed READ HasPlayed CONSTANT)

public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    /// Whether the previous item was played, or failed to open.
    enum class Previous { Played, Failed };
    /// `next` is null after the last item of the queue.
    PostPlayDataSource(Item previous, Item next, Previous outcome);

    bool IsShowing() const { return isShowing_; }
    /// With a countdown the next item begins by itself.
    enum class Countdown { No, Yes };
    void Show(Countdown countdown);
    void Hide() { SetProperty(isShowing_, false, &PostPlayDataSource::isShowingChanged); }
    bool HasCountdown() const { return hasCountdown_; }
    void StopCountdown() { SetProperty(hasCountdown_, false, &PostPlayDataSource::isShowingChanged); }

    PostPlayItem* PreviousItem() const { return previous_.get(); }
    bool HasPlayed() const { return outcome_ == Previous::Played; }
    PostPlayItem* NextItem() const { return next_.get(); }

    ListModel* Suggestions() const { return suggestions_.get(); }
    void SetSuggestions(const std::vector<Item>& items);

signals:
    void isShowingChanged();

private:
    const std::shared_ptr<PostPlayItem> previous_;
    const std::shared_ptr<PostPlayItem> next_;
    const Previous outcome_;
    const std::shared_ptr<ObservableCollection<PostPlayItem>> suggestions_ =
        Async::Make<ObservableCollection<PostPlayItem>>();
    bool hasCountdown_ = false;
    bool isShowing_ = false;
};

}  // namespace Tavu
