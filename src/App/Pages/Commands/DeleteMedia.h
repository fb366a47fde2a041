#pragma once

#include <App/Controls/Command.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

class PageBase;

/// Deletes an item for good after a confirmation: from the disk of its server, or from the account's list that it is
/// in. All pages are notified, and those about the item are removed from the history of `page`: a user who is on one of
/// them goes back. Errors are shown in a dialog.
Async::Task<> DeleteMediaAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item);

/// The command "Delete" on a page about one item.
class DeleteCommand : public Command {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit DeleteCommand(PageBase& page);

    /// Hidden without an item, and when the item cannot be deleted. Disabled when its server allows nobody to delete.
    void SetItem(std::shared_ptr<TavuNet::TavuItem> item);

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
};

}  // namespace Tavu
