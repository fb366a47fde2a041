#pragma once

#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// A photo of the gallery, or a clip among them.
class PhotoGalleryItemDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(bool isVideo READ IsVideo NOTIFY propertiesChanged)
    /// Its view says so: the picture is there, or will not come.
    Q_PROPERTY(bool isReady MEMBER isReady_ NOTIFY isReadyChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    /// For who prefers what lies on this device. Until it is known whether there is a copy, there is no picture.
    Async::Task<> FindCopyAsync();

    QString Title() const { return Item()->GetTitle(); }
    /// The photo itself, which the server scales; of a clip what stands for it. Empty when there is no file.
    QString Image() const;
    bool IsVideo() const { return Item()->IsVideoItem(); }
    bool IsReady() const { return isReady_ && !isLooking_; }

signals:
    void isReadyChanged();

private:
    bool isReady_ = false;
    bool isLooking_ = false;
    std::shared_ptr<TavuNet::TavuItem> copy_;  ///< null when there is none, or nobody wants it
};

}  // namespace Tavu
