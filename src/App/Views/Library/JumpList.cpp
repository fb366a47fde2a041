#include "JumpList.h"

namespace Tavu {

JumpList JumpList::FromContainer(const TavuNet::TavuContainer& letters) {
    JumpList list;
    for (const auto& letter : letters.Children())
        list.letters.push_back({letter->GetTitle(), std::max(0, letter->Get<int>("size"))});
    return list;
}

int JumpList::Total() const {
    int total = 0;
    for (const JumpListMapItem& letter : letters) total += letter.size;
    return total;
}

int JumpList::GetRowByLetter(const QString& letter) const {
    int row = 0;
    for (const JumpListMapItem& item : letters) {
        if (item.size > 0 && item.letter.compare(letter, Qt::CaseInsensitive) == 0) return row;
        row += item.size;
    }
    return -1;
}

QString JumpList::GetLetter(int row) const {
    for (const JumpListMapItem& item : letters) {
        if (row < item.size) return item.letter;
        row -= item.size;
    }
    return {};
}

void JumpList::RemoveRow(int row) {
    for (JumpListMapItem& letter : letters) {
        if (row < letter.size) {
            --letter.size;
            return;
        }
        row -= letter.size;
    }
}

}  // namespace Tavu
