#include "ItemRatings.h"

#include <algorithm>

namespace Tavu {

namespace {

enum class RatingType { Standard = 1, RottenTomatoes = 2, IMDb = 3 };

RatingType DetectRatingType(const QString& image, const QString& audienceImage, double rating) {
    if (image == "imdb://image.rating") return RatingType::IMDb;
    if (audienceImage.isEmpty()) return RatingType::Standard;
    return !image.isEmpty() || rating == -1 ? RatingType::RottenTomatoes : RatingType::Standard;
}

/// 8.5 is 85 %.
QString GenerateRatingString(double rating) {
    return rating > 0 ? QObject::tr("%1%").arg(qRound(std::min(rating, 10.0) * 10)) : QString();
}

}  // namespace

void ItemRatings::Show(const TavuNet::TavuItem& item) {
    const auto imageOf = [&](const char* attribute) { return item.Get(attribute).trimmed().toLower(); };
    const QString image = imageOf("ratingImage");
    const QString audienceImage = imageOf("audienceRatingImage");
    const double rating = item.Rating().value_or(0);
    const bool hasAudience = DetectRatingType(image, audienceImage, rating) == RatingType::RottenTomatoes;

    critics_ = GenerateRatingString(rating);
    criticsGlyph_ = ToReviewGlyph(image);
    audience_ = hasAudience ? GenerateRatingString(item.Get<double>("audienceRating")) : QString();
    audienceGlyph_ = ToReviewGlyph(audienceImage);
    OnPropertiesChanged();
}

QString ToReviewGlyph(const QString& image) {
    static const QHash<QString, QString> glyphs = {
        {"rottentomatoes://image.rating.rotten", "hand-thumbs-down-fill"},
        {"rottentomatoes://image.review.rotten", "hand-thumbs-down-fill"},
        {"rottentomatoes://image.rating.ripe", "hand-thumbs-up-fill"},
        {"rottentomatoes://image.review.ripe", "hand-thumbs-up-fill"},
        {"rottentomatoes://image.review.fresh", "hand-thumbs-up-fill"},
        {"rottentomatoes://image.rating.certified", "hand-thumbs-up-fill"},
        {"rottentomatoes://image.review.certified", "hand-thumbs-up-fill"},
        {"rottentomatoes://image.rating.spilled", "emoji-frown-fill"},
        {"rottentomatoes://image.review.spilled", "emoji-frown-fill"},
        {"rottentomatoes://image.rating.upright", "emoji-smile-fill"},
        {"rottentomatoes://image.review.upright", "emoji-smile-fill"},
    };
    return glyphs.value(image, "star-fill");
}

}  // namespace Tavu
