#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// A picture that the server places over the video, such as the logo of a channel. Main thread only.
class VideoOverlay : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString image READ Image CONSTANT)
    Q_PROPERTY(int width READ Width CONSTANT)
    Q_PROPERTY(int height READ Height CONSTANT)
    Q_PROPERTY(int horizontalMargin READ HorizontalMargin CONSTANT)
    Q_PROPERTY(int verticalMargin READ VerticalMargin CONSTANT)
    Q_PROPERTY(bool isAtTop READ IsAtTop CONSTANT)
    Q_PROPERTY(bool isAtLeft READ IsAtLeft CONSTANT)

public:
    VideoOverlay(const TavuNet::TavuItem& item, TavuNet::TavuTag tag);

    /// Null when the item has no overlay.
    static std::shared_ptr<VideoOverlay> Find(const TavuNet::TavuItem& item);

    const QString& Image() const { return image_; }
    int Width() const { return tag_.Get<int>("width"); }
    int Height() const { return tag_.Get<int>("height"); }
    /// The distance from the left or right edge.
    int HorizontalMargin() const { return tag_.Get<int>("marginLeft"); }
    /// The distance from the top or bottom edge.
    int VerticalMargin() const { return tag_.Get<int>("marginTop"); }
    bool IsAtTop() const { return tag_.Get("alignVertical") == "top"; }
    bool IsAtLeft() const { return tag_.Get("alignHorizontal") == "left"; }

private:
    const TavuNet::TavuTag tag_;
    const QString image_;
};

}  // namespace Tavu
