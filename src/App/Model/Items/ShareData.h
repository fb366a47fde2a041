#pragma once

#include <Net/Model/TavuItem.h>

#include <QUrl>

namespace Tavu {

/// The message in which a user tells others of an item: "I just watched Night Train. I love this movie!"
struct ShareData {
    explicit ShareData(const TavuNet::TavuItem& item);

    QString title;  ///< "Varne - Season 2, Episode 4: The Lower Road"
    QString description;
    QString text;
    QUrl webLink;  ///< a public page about the item; invalid without one
};

}  // namespace Tavu
