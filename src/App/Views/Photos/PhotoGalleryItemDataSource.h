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
    /// It is not known yet whether the picture comes from the server or from a synced copy.
    Q_PROPERTY(bool isLooking MEMBER isLooking_ NOTIFY propertiesChanged)
    /// Set by the photo's view: the picture is loaded, or loading it has failed.
    Q_PROPERTY(bool isReady MEMBER isReady_ NOTIFY isReadyChanged)
    /// Set by the photo's view: the picture could not be loaded. It may still arrive later.
    Q_PROPERTY(bool hasFailed MEMBER hasFailed_ NOTIFY isReadyChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    /// Looks for a synced copy, if the user prefers those. Until that is known, there is no picture.
    Async::Task<> FindCopyAsync();

    QString Title() const { return Item()->GetTitle(); }
    /// The key of the photo, which the server scales, or of a clip's thumbnail. Empty when there is no file.
    QString Image() const;
    bool IsVideo() const { return Item()->IsVideoItem(); }
    bool IsReady() const { return isReady_ && !isLooking_; }
    /// The picture is missing because its server is away.
    bool IsOutOfReach() const;

signals:
    void isReadyChanged();

private:
    bool isReady_ = false;
    bool hasFailed_ = false;
    bool isLooking_ = false;
    std::shared_ptr<TavuNet::TavuItem> copy_;  ///< the synced copy; null without one, or if not preferred
};

}  // namespace Tavu
