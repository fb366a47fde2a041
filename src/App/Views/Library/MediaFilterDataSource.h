#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Scope.h>
#include <Net/Model/TavuItem.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

/// A value that is chosen. The others come from the server again.
struct MediaFilterValueState {
    QString key;
    QString title;

    void Members(TavuNet::Saved& saved) {
        saved("Key", key);
        saved("Title", title);
    }
};

/// What can be chosen of a filter: "Drama". Main thread only.
class MediaFilterValueDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(bool isEnabled READ IsEnabled NOTIFY isEnabledChanged)

public:
    MediaFilterValueDataSource(QString key, QString title) : key_(std::move(key)), title_(std::move(title)) {}

    /// What the server calls it, with the server's escapes. The choice is saved by it.
    const QString& Key() const { return key_; }
    const QString& Title() const { return title_; }

    bool IsEnabled() const { return isEnabled_; }
    void SetEnabled(bool isEnabled) {
        SetProperty(isEnabled_, isEnabled, &MediaFilterValueDataSource::isEnabledChanged);
    }

signals:
    void isEnabledChanged();

private:
    const QString key_;
    const QString title_;
    bool isEnabled_ = false;
};

struct MediaFilterState {
    std::vector<MediaFilterValueState> cachedValues;
    QString filter;
    QString filterAddress;  ///< empty for a filter that is on or off
    QString key;
    QString title;

    void Members(TavuNet::Saved& saved) {
        saved("CachedValues", cachedValues);
        saved("Filter", filter);
        saved("FilterAddress", filterAddress);
        saved("Key", key);
        saved("Title", title);
    }
};

/// One way to narrow a section down: by genre, by decade. What there is to choose comes from the server when somebody
/// first wants to know. Main thread only.
class MediaFilterDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(bool isBoolean READ IsBoolean CONSTANT)
    Q_PROPERTY(bool isSyncedFilter READ IsSyncedFilter CONSTANT)
    Q_PROPERTY(bool isEnabled READ IsEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* values READ ValueList CONSTANT)
    Q_PROPERTY(LoadState loadState READ State NOTIFY propertiesChanged)

public:
    using Value = MediaFilterValueDataSource;
    using Values = ObservableCollection<Value>;

    /// Of the values.
    enum class LoadState { NotLoaded, Loading, Loaded, Failed };
    Q_ENUM(LoadState)

    MediaFilterDataSource(std::shared_ptr<TavuNet::TavuItem> section, const MediaFilterState& state);
    MediaFilterState SaveState() const;

    const QString& Title() const { return title_; }
    /// The choice is saved by it.
    const QString& Key() const { return key_; }
    /// The parameter that carries the choice to the server: "genre". Empty on servers that have an address for each
    /// value instead.
    const QString& Filter() const { return filter_; }

    /// It is on or off ("Unwatched"), and so is its one value, which is always here.
    bool IsBoolean() const { return filterAddress_.isEmpty(); }
    /// The one that is ours and not the server's: what lies on this device.
    bool IsSyncedFilter() const { return IsBoolean() && filter_.isEmpty(); }
    /// Something of it is chosen.
    bool IsEnabled() const;
    void Clear();
    /// What is chosen: "Action, Drama". Empty for a filter that is on or off.
    QString Subtitle() const;

    const Values& CachedValues() const { return *values_; }
    ListModel* ValueList() const { return values_.get(); }
    /// Fetches them, unless they are here. What goes wrong is logged, and the next call tries again.
    Async::Task<> LoadValuesAsync();
    Q_INVOKABLE void LoadValues() { static_cast<void>(LoadValuesAsync()); }
    void GiveUp() { fetch_.End(); }
    LoadState State() const { return loadState_; }
    /// Adds the value when it is not known, or not known yet.
    std::shared_ptr<Value> GetOrAddValue(const QString& key, const QString& title);

private:
    Async::Task<> FetchValuesAsync(std::stop_token run);
    void SetLoadState(LoadState state);
    std::shared_ptr<Value> MakeValue(const QString& key, const QString& title);

    const std::shared_ptr<TavuNet::TavuItem> section_;
    const QString filterAddress_;
    const QString title_;
    const QString key_;
    const QString filter_;

    const std::shared_ptr<Values> values_ = Async::Make<Values>();
    LoadState loadState_ = LoadState::NotLoaded;
    std::optional<Async::Task<>> load_;  ///< the last one; none before the first
    Async::Latest fetch_{Token()};
};

}  // namespace Tavu
