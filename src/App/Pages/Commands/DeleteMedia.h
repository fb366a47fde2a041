#pragma once

#include <App/Controls/Command.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

class PageBase;

/// Deletes an item for good, once the user has said so again: from the disk of its server, or from the list of the
/// account that it stands on. Every page hears of it, and nobody comes to `page` again, which showed it: who is there
/// goes back. What fails is told in a dialog.
Async::Task<> DeleteMediaAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item);

/// The command for that on a page about one item.
class DeleteCommand : public Command {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit DeleteCommand(PageBase& page);

    /// Hidden for what nobody can delete, and without an item. Disabled on a server that allows it to nobody.
    void SetItem(std::shared_ptr<TavuNet::TavuItem> item);

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
};

}  // namespace Tavu
