#pragma once

#include "SyncLineDataSource.h"

#include <Foundation/Sync/TavuSyncItem.h>

namespace Tavu {

/// A sync item in the list of them all.
class SyncStatusPageItemDataSource : public Tavu::SyncLineDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    explicit SyncStatusPageItemDataSource(TavuSyncItem syncItem) : syncItem_(std::move(syncItem)) {}

    const TavuSyncItem& SyncItem() const { return syncItem_; }
    /// With newer figures. Whoever has them announces them.
    void Update(const TavuSyncItem& syncItem) { syncItem_ = syncItem; }

    QString Title() const override { return syncItem_.title; }
    QString Subtitle() const override { return syncItem_.ToDescription(); }
    double Progress() const override;
    double ProgressMaximum() const override { return 2.0 * std::max(1, syncItem_.itemsCount.value_or(0)); }
    bool IsProgressBarVisible() const override;
    bool IsAwaitingTransfer() const { return syncItem_.itemsReadyCount.value_or(0) > 0; }

    /// The first thing in it, for the picture. Null while nobody has found it.
    const Item& SubItem() const { return subItem_; }
    void SetSubItem(Item item);
    QString Image() const override;
    QString Glyph() const override;
    Shape ImageShape() const override;

    /// Reads from the last run what kept its media from this device.
    Async::Task<> RefreshWorstTransferOutcomeAsync();

private:
    StatusText GetStatus() const override;
    bool IsServerVersionCurrent() const;
    bool IsServerAvailable() const;

    void OnMediaArrived() override;
    bool OnConversionFinished(const TavuNet::TavuItem& job) override;

    TavuSyncItem syncItem_;
    Item subItem_;
};

}  // namespace Tavu
