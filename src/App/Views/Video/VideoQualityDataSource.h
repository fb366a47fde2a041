#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/MediaDecision/VideoQuality.h>

namespace Tavu {

/// A line in the menu for the quality of a video. Main thread only.
class VideoQualityDataSource : public BindableBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString name READ Name CONSTANT)
    Q_PROPERTY(bool isSelected READ IsSelected NOTIFY isSelectedChanged)

public:
    explicit VideoQualityDataSource(const VideoQuality& quality) : quality_(quality) {}

    const VideoQuality& Quality() const { return quality_; }
    bool operator==(const VideoQualityDataSource& other) const { return quality_ == other.quality_; }
    QString Name() const { return QObject::tr(quality_.name); }

    bool IsSelected() const { return isSelected_; }
    void SetSelected(bool isSelected) {
        SetProperty(isSelected_, isSelected, &VideoQualityDataSource::isSelectedChanged);
    }

signals:
    void isSelectedChanged();

private:
    const VideoQuality quality_;
    bool isSelected_ = false;
};

}  // namespace Tavu
