#include "RowCommands.h"

namespace Tavu {

RowCommands::RowCommands(PageCommands& page) {
    for (const auto& command : {edit, test, remove}) {
        command->SetHidden(true);
        page.Add(command);
    }
}

void RowCommands::Choose(BindableBase* row) {
    row_ = row;
    for (const auto& command : {edit, test, remove}) command->SetHidden(!row);
    emit rowChanged();
}

void RowCommands::Follow(const ListModel& list, Async::Scope& visit) {
    connect(&list, &ListModel::rowsRemoved, visit.Context(), [this, &list] {
        for (int row = 0; row < list.Count(); ++row)
            if (list.ObjectAt(row) == row_) return;
        Choose(nullptr);
    });
}

}  // namespace Tavu
