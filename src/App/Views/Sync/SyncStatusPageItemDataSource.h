#pragma once

#include "SyncLineDataSource.h"

#include <Foundation/Sync/TavuSyncItem.h>

namespace Tavu {

/// The row of a sync item.
class SyncStatusPageItemDataSource : public Tavu::SyncLineDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    explicit SyncStatusPageItemDataSource(TavuSyncItem syncItem) : syncItem_(std::move(syncItem)) {}

    const TavuSyncItem& SyncItem() const { return syncItem_; }
    /// Takes newer numbers. The caller calls `OnPropertiesChanged`.
    void Update(const TavuSyncItem& syncItem) { syncItem_ = syncItem; }

    QString Title() const override { return syncItem_.title; }
    QString Subtitle() const override { return syncItem_.ToDescription(); }
    double Progress() const override;
    double ProgressMaximum() const override { return 2.0 * std::max(1, syncItem_.itemsCount.value_or(0)); }
    bool IsProgressBarVisible() const override;
    bool IsAwaitingTransfer() const { return syncItem_.itemsReadyCount.value_or(0) > 0; }

    /// The first item in the sync item, for the picture. Null until it was found.
    const Item& SubItem() const { return subItem_; }
    void SetSubItem(Item item);
    QString Image() const override;
    QString Glyph() const override;
    Shape ImageShape() const override;

    /// Reads the most severe transfer error of the last run.
    Async::Task<> RefreshWorstTransferOutcomeAsync();

private:
    StatusText GetStatus() const override;
    bool IsServerVersionCurrent() const;

    void OnMediaArrived() override;
    bool OnConversionFinished(const TavuNet::TavuItem& job) override;

    TavuSyncItem syncItem_;
    Item subItem_;
};

}  // namespace Tavu
