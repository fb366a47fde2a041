#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Scope.h>
#include <Net/Model/TavuItem.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

/// A chosen value of a filter. Values that are not chosen are not saved, but loaded from the server again.
struct MediaFilterValueState {
    QString key;
    QString title;

    void Members(TavuNet::Saved& saved) {
        saved("Key", key);
        saved("Title", title);
    }
};

/// A value of a filter, which the user can choose: "Drama". Main thread only.
class MediaFilterValueDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(bool isEnabled READ IsEnabled NOTIFY isEnabledChanged)

public:
    MediaFilterValueDataSource(QString key, QString title) : key_(std::move(key)), title_(std::move(title)) {}

    /// The server's key of this value, still percent-encoded. Saved choices refer to it.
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
    QString filterAddress;  ///< where the server lists the values; empty for a boolean filter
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

/// A filter of a section, such as genre or decade. Its values are loaded from the server when the user opens it for the
/// first time. Main thread only.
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

    /// Whether the values are loaded.
    enum class LoadState { NotLoaded, Loading, Loaded, Failed };
    Q_ENUM(LoadState)

    MediaFilterDataSource(std::shared_ptr<TavuNet::TavuItem> section, const MediaFilterState& state);
    MediaFilterState SaveState() const;

    /// The next row after `row` whose title begins with this text; -1 for none.
    Q_INVOKABLE int FindValue(const QString& text, int row) const;

    const QString& Title() const { return title_; }
    /// The server's key of this filter. Saved choices refer to it.
    const QString& Key() const { return key_; }
    /// The query parameter for the chosen values: "genre". Empty on secondary servers, which have an address for each
    /// value instead.
    const QString& Filter() const { return filter_; }

    /// A boolean filter ("Unwatched") has a single value, which is on or off and does not have to be loaded.
    bool IsBoolean() const { return filterAddress_.isEmpty(); }
    /// The filter "Synced", which shows only the copies on this device. It comes from this program, not from the
    /// server.
    bool IsSyncedFilter() const { return IsBoolean() && filter_.isEmpty(); }
    /// Whether any value is chosen.
    bool IsEnabled() const;
    void Clear();
    /// The titles of the chosen values: "Action, Drama". Empty for a boolean filter.
    QString Subtitle() const;

    const Values& CachedValues() const { return *values_; }
    ListModel* ValueList() const { return values_.get(); }
    /// Loads the values unless they are loaded already. A failure is logged, and the next call tries again.
    Async::Task<> LoadValuesAsync();
    Q_INVOKABLE void LoadValues() { static_cast<void>(LoadValuesAsync()); }
    void GiveUp() { fetch_.End(); }
    LoadState State() const { return loadState_; }
    /// Returns the value with this key. Adds it when the server does not list it, or when the values are not loaded
    /// yet.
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
    std::optional<Async::Task<>> load_;  ///< the last call of `FetchValuesAsync`; none before the first
    Async::Latest fetch_{Token()};
};

}  // namespace Tavu
