#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/Sync/SyncTransfer.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// "synced 3 of 5 items".
inline QString ToSyncedText(int synced, int total) {
    if (synced == total) return total == 1 ? QObject::tr("synced 1 item") : QObject::tr("synced %1 items").arg(total);
    return total == 1 ? QObject::tr("synced 0 of 1 item") : QObject::tr("synced %1 of %2 items").arg(synced).arg(total);
}

/// A row for a sync item, or for one of its media: how far the conversion and the download are, and what went wrong. It
/// counts finished conversions and downloads itself until newer numbers come from the server. Main thread only.
class SyncLineDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString status READ Status NOTIFY propertiesChanged)
    Q_PROPERTY(bool isStatusHighlighted READ IsStatusHighlighted NOTIFY propertiesChanged)
    Q_PROPERTY(double progress READ Progress NOTIFY propertiesChanged)
    Q_PROPERTY(double progressMaximum READ ProgressMaximum NOTIFY propertiesChanged)
    Q_PROPERTY(bool isProgressBarVisible READ IsProgressBarVisible NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(Shape shape READ ImageShape NOTIFY propertiesChanged)

public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    /// The shape of the picture.
    enum Shape { Poster, Scene, Cover };
    Q_ENUM(Shape)

    virtual QString Title() const = 0;
    virtual QString Subtitle() const = 0;
    QString Status() const { return GetStatus().text; }
    /// Whether the status needs the user's attention, or something is in progress.
    bool IsStatusHighlighted() const { return GetStatus().isHighlighted; }
    /// Each medium or file counts 1 when the server has it ready, and 2 when it is downloaded.
    virtual double Progress() const = 0;
    virtual double ProgressMaximum() const = 0;
    virtual bool IsProgressBarVisible() const = 0;
    virtual QString Image() const = 0;
    virtual QString Glyph() const = 0;
    virtual Shape ImageShape() const = 0;

    /// The most severe failure of its transfers.
    void SetWorstTransferOutcome(SyncTransferOutcome outcome) {
        if (std::exchange(worstTransferOutcome_, outcome) != outcome) OnPropertiesChanged();
    }

    /// Shows the progress of a download. False when the row looks the same as before.
    bool ShowTransfer(const PartTransferProgress& progress) {
        const auto previous = std::exchange(transfer_, progress);
        const bool isNews = PartTransferProgress::HasProgressed(progress, previous);
        if (isNews) OnPropertiesChanged();
        return isNews;
    }
    /// Ends the display of a download. Nothing else changes when it was cancelled.
    void EndTransfer(SyncTransferOutcome outcome) {
        if (outcome == SyncTransferOutcome::Success) OnMediaArrived();
        worstTransferOutcome_ = std::max(worstTransferOutcome_, outcome);
        transfer_.reset();
        OnPropertiesChanged();
    }

    /// The present conversion job for this row; null for none. True when a conversion has just finished, so that the
    /// server has newer numbers than this row.
    bool SetConvertingJob(Item job) {
        const Item previous = std::exchange(convertingJob_, std::move(job));
        if (!previous && !convertingJob_) return false;
        // The next job may have begun since the queue was polled last.
        const bool isOther = previous && (!convertingJob_ || !IsForSamePart(*previous, *convertingJob_));
        const bool isFinished = isOther && OnConversionFinished(*previous);
        OnPropertiesChanged();
        return isFinished;
    }
    bool IsConverting() const { return convertingJob_ != nullptr; }

protected:
    struct StatusText {
        QString text;
        bool isHighlighted = true;
    };
    virtual StatusText GetStatus() const = 0;

    virtual void OnMediaArrived() {}
    /// Adds the finished job to the numbers of the row. False when there was nothing to add.
    virtual bool OnConversionFinished(const TavuNet::TavuItem& job) = 0;

    const Item& ConvertingJob() const { return convertingJob_; }
    /// The progress of the part that is being converted. Always from 0 to 1, since servers also send other values.
    double ConvertedShare() const { return std::clamp(convertingJob_->Get<double>("progress") / 100, 0.0, 1.0); }
    /// None while nothing is being downloaded.
    const std::optional<PartTransferProgress>& Transfer() const { return transfer_; }
    SyncTransferOutcome WorstTransferOutcome() const { return worstTransferOutcome_; }

private:
    static bool IsForSamePart(const TavuNet::TavuItem& job, const TavuNet::TavuItem& other) {
        return job.Get("ratingKey") == other.Get("ratingKey") && job.Get("partIndex") == other.Get("partIndex");
    }

    Item convertingJob_;
    std::optional<PartTransferProgress> transfer_;
    SyncTransferOutcome worstTransferOutcome_ = SyncTransferOutcome::Success;
};

}  // namespace Tavu
