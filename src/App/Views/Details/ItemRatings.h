#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// The ratings of an item by critics or the user, and by the audience, each as a symbol and a percentage. The text of a
/// missing rating is empty. Main thread only.
class ItemRatings : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString critics READ Critics NOTIFY propertiesChanged)
    Q_PROPERTY(QString criticsGlyph READ CriticsGlyph NOTIFY propertiesChanged)
    Q_PROPERTY(QString audience READ Audience NOTIFY propertiesChanged)
    Q_PROPERTY(QString audienceGlyph READ AudienceGlyph NOTIFY propertiesChanged)

public:
    /// The user's own rating, if there is one; else that of the critics.
    const QString& Critics() const { return critics_; }
    const QString& CriticsGlyph() const { return criticsGlyph_; }
    /// Only some sources have ratings by the audience.
    const QString& Audience() const { return audience_; }
    const QString& AudienceGlyph() const { return audienceGlyph_; }

    void Show(const TavuNet::TavuItem& item);

private:
    QString critics_;
    QString criticsGlyph_;
    QString audience_;
    QString audienceGlyph_;
};

/// The symbol for a server's address of a rating or review image, like "rottentomatoes://image.review.fresh".
QString ToReviewGlyph(const QString& image);

}  // namespace Tavu
