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

/// Whether a request failed because the server does not have the item.
bool IsNotFound(const std::exception_ptr& failure);

/// Loads the document at `address`, which belongs to the item itself or to its content. Fails with an
/// `ItemGoneException` when the item no longer exists.
Async::Task<std::shared_ptr<TavuContainer>> GetDocumentOfAsync(std::shared_ptr<TavuItem> item, QString address,
                                                               std::stop_token token = {});

/// Loads everything that the server knows of an item; with `CheckFiles::Yes`, the server also checks whether it can
/// still read the files. The container only holds the detailed item. Fails with a `TavuException` when the server sends
/// no item or several.
Async::Task<std::shared_ptr<TavuContainer>> GetDetailedItemContainerAsync(std::shared_ptr<TavuItem> item,
                                                                          CheckFiles checkFiles,
                                                                          std::stop_token token = {});

}  // namespace TavuNet
