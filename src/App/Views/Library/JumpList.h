#pragma once

#include "SectionKind.h"

#include <Async/Task.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

class MediaFiltersDataSource;

/// The items of a list that begin with the same letter.
struct JumpListMapItem {
    QString letter;  ///< the server's title of the group: "M", "#"
    int size = 0;

    void Members(TavuNet::Saved& saved) {
        saved("Letter", letter);
        saved("Size", size);
    }
};

/// Finds the rows where the letters of a list begin, from the number of items that its server counted for each letter.
/// Empty for a list without letters.
struct JumpList {
    std::vector<JumpListMapItem> letters;

    static JumpList FromContainer(const TavuNet::TavuContainer& letters);

    QStringList Letters() const;
    /// The number of items of all letters together, which is that of the whole list.
    int Total() const;
    /// Whether letters help to navigate the list. Scrolling through a short list is faster, above all in a wide window,
    /// and so it is when there are too many letters.
    bool IsWorthwhile(const TavuNet::TavuItem& section, qreal windowWidth) const;
    /// The row of the first item with this letter, which may be upper or lower case; -1 when there is none.
    int GetRowByLetter(const QString& letter) const;
    /// The row of the first item of the letter at this place among the letters; -1 when there is none. Servers list "#"
    /// at both ends: for titles that begin with a digit, and for those in another alphabet.
    int GetRowOfPlace(int place) const;
    /// The place of the letter of the item in this row; -1 beyond the list.
    int GetPlace(int row) const;
    /// Adapts the counts after the item in this row was deleted.
    void RemoveRow(int row);
};

/// Loads the letters of a section's list with its present filters and sort field. The result is empty for a list that
/// is not sorted by title, and when the request fails, which is logged.
Async::Task<JumpList> LoadJumpListAsync(std::shared_ptr<TavuNet::TavuItem> section,
                                        const MediaFiltersDataSource& filters, const ViewType& viewType,
                                        std::stop_token token);

}  // namespace Tavu
