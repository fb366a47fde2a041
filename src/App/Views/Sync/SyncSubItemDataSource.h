#pragma once

#include "SyncLineDataSource.h"

namespace Tavu {

/// A film, song or picture of a sync item, with the medium that its server makes for this device. Plain values, which
/// the thread pool finds in the server's answer.
struct SyncedContent {
    std::shared_ptr<TavuNet::TavuItem> item;
    std::shared_ptr<TavuNet::TavuMedia> media;
    QString key;  ///< see `GetUniqueIdentifierForSyncItem`
};

/// That as a line. There may be very many, so what all of them are asked for together is kept.
class SyncSubItemDataSource : public Tavu::SyncLineDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    explicit SyncSubItemDataSource(SyncedContent content)
        : content_(std::move(content)), progress_(CalculateProgress()) {}

    const SyncedContent& Content() const { return content_; }
    /// What its server says now. Whoever has it announces it.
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

    /// A file of it is here, or will not come for now.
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
