#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// How far people got in a film, an episode, a track. Main thread only.
class ItemProgressDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString duration READ Duration NOTIFY propertiesChanged)
    Q_PROPERTY(QString friendlyDuration READ FriendlyDuration NOTIFY propertiesChanged)
    Q_PROPERTY(int timeRemaining READ TimeRemaining NOTIFY propertiesChanged)
    Q_PROPERTY(double progressRatio READ ProgressRatio NOTIFY propertiesChanged)
    Q_PROPERTY(bool isProgressVisible READ IsProgressVisible NOTIFY propertiesChanged)
    Q_PROPERTY(bool isResumable READ IsResumable NOTIFY propertiesChanged)
    Q_PROPERTY(bool unwatchedFlagVisibility READ UnwatchedFlagVisibility NOTIFY propertiesChanged)

public:
    explicit ItemProgressDataSource(std::shared_ptr<TavuNet::TavuItem> item) : item_(std::move(item)) {}

    void SetItem(std::shared_ptr<TavuNet::TavuItem> item) {
        item_ = std::move(item);
        OnPropertiesChanged();
    }

    /// As a clock shows it: "01:42:10", "42:07"; empty when unknown.
    QString Duration() const;
    /// In words: "1 hour, 42 min".
    QString FriendlyDuration() const;
    /// In whole minutes.
    int TimeRemaining() const;
    /// 0 to 1.
    double ProgressRatio() const;
    bool IsProgressVisible() const;
    /// Also true for an item not begun yet when it is in a hub like "Continue watching".
    bool IsResumable() const { return isFromResumableHub || IsProgressVisible(); }
    /// Whether the tile marks the item as unwatched. Never for songs and photos.
    bool UnwatchedFlagVisibility() const;

    bool isFromResumableHub = false;

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
};

}  // namespace Tavu
