#pragma once

#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// An extra: a trailer, an interview or another short video that belongs to a film or an artist.
class ExtraDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString Title() const { return Item()->GetTitle(); }
    /// The kind of extra: "Interview".
    QString Subtitle() const;
    QString Image() const;
};

}  // namespace Tavu
