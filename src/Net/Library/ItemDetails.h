#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>

namespace TavuNet {

enum class CheckFiles { No, Yes };

/// Another device has deleted the item, or taken it off the account's list.
struct ItemGoneException : TavuException {
    using TavuException::TavuException;
};

/// The server does not know what it was asked for.
bool IsNotFound(const std::exception_ptr& failure);

/// Asks for what the server has at `address`, which is that of the item or of what is in it. Fails with an
/// `ItemGoneException` when the item has gone.
Async::Task<std::shared_ptr<TavuContainer>> GetDocumentOfAsync(std::shared_ptr<TavuItem> item, QString address,
                                                               std::stop_token token = {});

/// Asks the server for everything that it knows of an item, and with `CheckFiles::Yes` whether it can still read the
/// files. The container holds the detailed item alone. Fails with a `TavuException` when the server has none or
/// several.
Async::Task<std::shared_ptr<TavuContainer>> GetDetailedItemContainerAsync(std::shared_ptr<TavuItem> item,
                                                                          CheckFiles checkFiles,
                                                                          std::stop_token token = {});

}  // namespace TavuNet
