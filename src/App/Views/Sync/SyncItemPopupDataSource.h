#pragma once

#include "SyncQualities.h"

#include <App/Binding/BindableBase.h>

namespace Tavu {

/// The form of a sync item: the choices for its kind of media, and what is chosen. Main thread only.
class SyncItemPopupDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isEdit READ IsEdit CONSTANT)
    Q_PROPERTY(QString title READ Title WRITE SetTitle NOTIFY formChanged)
    Q_PROPERTY(bool isTitleEditable READ IsTitleEditable CONSTANT)
    Q_PROPERTY(bool isUnwatchedVisible READ IsUnwatchedVisible CONSTANT)
    Q_PROPERTY(bool unwatched READ Unwatched WRITE SetUnwatched NOTIFY formChanged)

    Q_PROPERTY(bool isLimitVisible READ IsLimitVisible CONSTANT)
    Q_PROPERTY(bool isLimitingEnabled READ IsLimitingEnabled WRITE SetLimitingEnabled NOTIFY formChanged)
    Q_PROPERTY(int mostItems MEMBER mostItems CONSTANT)
    Q_PROPERTY(int limitCount READ LimitCount WRITE SetLimitCount NOTIFY formChanged)
    Q_PROPERTY(QStringList limitTypes READ LimitTypes CONSTANT)
    /// "Episode" for a limit of 1, otherwise "Episodes".
    Q_PROPERTY(QString limitUnit READ LimitUnit NOTIFY formChanged)
    Q_PROPERTY(int limitType READ LimitType WRITE SetLimitType NOTIFY formChanged)

    Q_PROPERTY(QStringList qualities READ Qualities CONSTANT)
    Q_PROPERTY(int quality READ Quality WRITE SetQuality NOTIFY formChanged)

public:
    explicit SyncItemPopupDataSource(TavuSyncItem item);

    /// The item with the present values of the form.
    const TavuSyncItem& SyncItem() const { return item_; }
    /// Whether the account service knows the item already.
    bool IsEdit() const { return item_.HasValidId(); }

    const QString& Title() const { return item_.title; }
    void SetTitle(const QString& title) { SetProperty(item_.title, title, &SyncItemPopupDataSource::formChanged); }
    /// Only syncs of a library section have a title of the user's choice; all others have that of the item.
    bool IsTitleEditable() const { return item_.location && item_.location->IsLibrarySection(); }

    bool IsUnwatchedVisible() const;
    bool Unwatched() const { return item_.unwatched; }
    void SetUnwatched(bool unwatched) {
        SetProperty(item_.unwatched, unwatched, &SyncItemPopupDataSource::formChanged);
    }

    /// Whether the item can have more than one medium.
    bool IsLimitVisible() const { return item_.location && item_.location->type == SyncLocationType::Directory; }
    bool IsLimitingEnabled() const { return item_.scope != TavuSyncItemScope::All; }
    void SetLimitingEnabled(bool isEnabled);
    int LimitCount() const { return limit_.count; }
    void SetLimitCount(int count);
    /// "Movies"; for an item that has a limit of time also "Minutes" and "Hours".
    QStringList LimitTypes() const;
    QString LimitUnit() const;
    /// The index in `LimitTypes`.
    int LimitType() const { return int(limit_.type); }
    void SetLimitType(int place);

    /// The titles of the qualities for this kind of media.
    QStringList Qualities() const { return ToTitles(qualities_); }
    int Quality() const { return quality_; }
    void SetQuality(int place);

    /// Makes the chosen quality the default for new items.
    void UpdateSyncDefaultPreferences() const;

    static constexpr int mostItems = 250;

signals:
    void formChanged();

private:
    void ApplyLimit(bool isEnabled);

    TavuSyncItem item_;
    SyncItemLimit limit_;  ///< kept while limiting is disabled
    const bool hasTimeLimit_;
    const SyncQualities qualities_;
    int quality_ = -1;
};

}  // namespace Tavu
