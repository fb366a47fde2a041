#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// What critics, the audience or the user think of an item: a symbol and a percentage each. Where nobody said anything,
/// the text is empty. Main thread only.
class ItemRatings : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString critics READ Critics NOTIFY propertiesChanged)
    Q_PROPERTY(QString criticsGlyph READ CriticsGlyph NOTIFY propertiesChanged)
    Q_PROPERTY(QString audience READ Audience NOTIFY propertiesChanged)
    Q_PROPERTY(QString audienceGlyph READ AudienceGlyph NOTIFY propertiesChanged)

public:
    /// Of the user, if he has rated it.
    const QString& Critics() const { return critics_; }
    const QString& CriticsGlyph() const { return criticsGlyph_; }
    /// Only some sources ask the audience.
    const QString& Audience() const { return audience_; }
    const QString& AudienceGlyph() const { return audienceGlyph_; }

    void Show(const TavuNet::TavuItem& item);

private:
    QString critics_;
    QString criticsGlyph_;
    QString audience_;
    QString audienceGlyph_;
};

/// The symbol for what servers say of a rating or a review, as "rottentomatoes://image.review.fresh".
QString ToReviewGlyph(const QString& image);

}  // namespace Tavu
