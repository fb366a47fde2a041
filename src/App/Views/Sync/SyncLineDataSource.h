#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/Sync/SyncTransfer.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Something that the user takes along, as a line of a list: how far its server and this device are with it, and what
/// went wrong. It is told what happens, and counts along until somebody brings new figures. Main thread only.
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
    /// Of the picture.
    enum Shape { Poster, Scene, Cover };
    Q_ENUM(Shape)

    virtual QString Title() const = 0;
    virtual QString Subtitle() const = 0;
    QString Status() const { return GetStatus().text; }
    /// It needs the user, or something goes on.
    bool IsStatusHighlighted() const { return GetStatus().isHighlighted; }
    /// Each thing in it counts once when the server has it ready, and once more when it is here.
    virtual double Progress() const = 0;
    virtual double ProgressMaximum() const = 0;
    virtual bool IsProgressBarVisible() const = 0;
    virtual QString Image() const = 0;
    virtual QString Glyph() const = 0;
    virtual Shape ImageShape() const = 0;

    /// The worst that kept something of it from this device.
    void SetWorstTransferOutcome(SyncTransferOutcome outcome) {
        if (std::exchange(worstTransferOutcome_, outcome) != outcome) OnPropertiesChanged();
    }

    /// Something of it comes here. False when that is no news for people.
    bool ShowTransfer(const PartTransferProgress& progress) {
        const auto previous = std::exchange(transfer_, progress);
        const bool isNews = PartTransferProgress::HasProgressed(progress, previous);
        if (isNews) OnPropertiesChanged();
        return isNews;
    }
    /// Changes nothing but that when it was cancelled.
    void EndTransfer(SyncTransferOutcome outcome) {
        if (outcome == SyncTransferOutcome::Success) OnMediaArrived();
        worstTransferOutcome_ = std::max(worstTransferOutcome_, outcome);
        transfer_.reset();
        OnPropertiesChanged();
    }

    /// What its server converts of it now; null for nothing. True when the server has just finished something, and
    /// knows more than what is counted here.
    bool SetConvertingJob(Item job) {
        const Item previous = std::exchange(convertingJob_, std::move(job));
        if (!previous && !convertingJob_) return false;
        // The next one may have begun since the queue was seen last.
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
    /// Counts it. False when there was nothing to count.
    virtual bool OnConversionFinished(const TavuNet::TavuItem& job) = 0;

    const Item& ConvertingJob() const { return convertingJob_; }
    /// Of the part that is being converted, from 0 to 1, whatever its server says.
    double ConvertedShare() const { return std::clamp(convertingJob_->Get<double>("progress") / 100, 0.0, 1.0); }
    /// None while nothing comes here.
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
