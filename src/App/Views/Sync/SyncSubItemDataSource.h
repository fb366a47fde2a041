#pragma once

#include "SyncLineDataSource.h"

namespace Tavu {

/// A film, song or picture of a sync item, with the medium that its server converts for this device. Plain values,
/// which are read from the server's answer on the thread pool.
struct SyncedContent {
    std::shared_ptr<TavuNet::TavuItem> item;
    std::shared_ptr<TavuNet::TavuMedia> media;
    QString key;  ///< see `GetUniqueIdentifierForSyncItem`
};

/// The row of a `SyncedContent`. There may be very many rows, so the progress, which is summed up over all of them, is
/// cached.
class SyncSubItemDataSource : public Tavu::SyncLineDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    explicit SyncSubItemDataSource(SyncedContent content)
        : content_(std::move(content)), progress_(CalculateProgress()) {}

    const SyncedContent& Content() const { return content_; }
    /// Takes a newer answer of the server. The caller calls `OnPropertiesChanged`.
    void Update(SyncedContent content) { content_ = std::move(content); }

    QString Title() const override;
    QString Subtitle() const override;
    double Progress() const override { return progress_; }
    double ProgressMaximum() const override;
    bool IsComplete() const { return progress_ == ProgressMaximum(); }
    bool IsProgressBarVisible() const override;
    QString Image() const override;
    QString Glyph() const override;
    Shape ImageShape() const override;

    /// The download of one of its files has ended.
    void EndPart(int partIndex, SyncTransferOutcome outcome);

    void OnPropertiesChanged() override;

private:
    StatusText GetStatus() const override;
    void OnMediaArrived() override;
    bool OnConversionFinished(const TavuNet::TavuItem& job) override;
    double CalculateProgress() const;

    SyncedContent content_;
    double progress_;
};

}  // namespace Tavu
