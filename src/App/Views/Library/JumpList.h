#pragma once

#include <Net/Model/TavuContainer.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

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

    /// As many items as the whole list has.
    int Total() const;
    /// Of the first item with this letter, in either case; -1 when there is none.
    int GetRowByLetter(const QString& letter) const;
    QString GetLetter(int row) const;
    /// The item in this row has gone.
    void RemoveRow(int row);
};

}  // namespace Tavu
