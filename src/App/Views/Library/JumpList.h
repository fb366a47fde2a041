#pragma once

#include "SectionKind.h"

#include <Async/Task.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

class MediaFiltersDataSource;

/// The items of a list that begin with the same letter.
struct JumpListMapItem {
    QString letter;  ///< as the server names it: "M", "#"
    int size = 0;

    void Members(TavuNet::Saved& saved) {
        saved("Letter", letter);
        saved("Size", size);
    }
};

/// Where the letters of a list begin, as its server has counted them. Empty for a list without.
struct JumpList {
    std::vector<JumpListMapItem> letters;

    static JumpList FromContainer(const TavuNet::TavuContainer& letters);

    QStringList Letters() const;
    /// As many items as the whole list has.
    int Total() const;
    /// A short list is faster to look through, above all in a wide window, and so is one with too many letters.
    bool IsWorthwhile(const TavuNet::TavuItem& section, qreal windowWidth) const;
    /// Of the first item with this letter, in either case; -1 when there is none.
    int GetRowByLetter(const QString& letter) const;
    QString GetLetter(int row) const;
    /// The item in this row has gone.
    void RemoveRow(int row);
};

/// Of a section's list, as it is filtered and sorted. None for one that is in another order than that of its titles,
/// and when the server fails, which the log tells.
Async::Task<JumpList> LoadJumpListAsync(std::shared_ptr<TavuNet::TavuItem> section,
                                        const MediaFiltersDataSource& filters, const ViewType& viewType,
                                        std::stop_token token);

}  // namespace Tavu
