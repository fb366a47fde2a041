#include "ItemDetails.h"

#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

namespace {

ItemGoneException Gone(const TavuItem& item) {
    return ItemGoneException(Resources::GetString("ItemIsGone").arg(item.GetTitle()));
}

std::shared_ptr<TavuItem> FindDetails(const TavuContainer& details, const TavuItem& item, const QString& address) {
    const auto& children = details.Children();
    if (!item.IsMediaSynthesized()) {
        if (children.size() == 1) return children.front();
        if (children.empty() && item.IsMyTavuItem()) throw Gone(item);
        throw TavuException(Resources::GetString("DetailedMetadataMustOnlyContainOneItem").arg(address));
    }
    // An item with synthesized media has no document of its own, only an entry in a list.
    const auto found = std::ranges::find(children, item.Address(), [](const auto& child) { return child->Address(); });
    if (found != children.end()) return *found;
    throw TavuException(Resources::GetString("DetailedMetadataMustContainOneItem").arg(address));
}

void CopyIfMissing(const TavuItem& from, TavuItem& to, std::string_view name) {
    if (const auto value = from.Find(name); value && !to.Has(name)) to.Set(name, *value);
}

}  // namespace

bool IsNotFound(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const ItemGoneException&) {
        return true;
    } catch (const TavuHttpException& refusal) {
        return refusal.statusCode == 404;
    } catch (...) {
        return false;
    }
}

Async::Task<std::shared_ptr<TavuContainer>> GetDocumentOfAsync(std::shared_ptr<TavuItem> item, QString address,
                                                               std::stop_token token) {
    const auto client = TavuClient::FromItem(*item);
    try {
        co_return co_await client->GetContainerAsync(address, token);
    } catch (const TavuHttpException& failure) {
        // For this application's own server, 404 may only mean that a disk is not mounted.
        if (failure.statusCode != 404 || IsSelfServer(client->Connection().address)) throw;
        throw Gone(*item);
    }
}

Async::Task<std::shared_ptr<TavuContainer>> GetDetailedItemContainerAsync(std::shared_ptr<TavuItem> item,
                                                                          CheckFiles checkFiles,
                                                                          std::stop_token token) {
    QString address = item->IsMediaSynthesized() ? item->containerAddress : item->Address();
    if (checkFiles == CheckFiles::Yes && item->IsLibraryItem()) address = ToFullUrl(address, {{"checkFiles", "1"}});
    const auto document = co_await GetDocumentOfAsync(item, address, token);
    const auto details = FindDetails(*document, *item, address);

    // Copy the attributes that only the list contains in which the user found the item.
    if (item->IsMyTavuItem()) {
        for (const char* name : {"rating", "userRating", "recommender", "viewCount", "viewOffset", "id"})
            CopyIfMissing(*item, *details, name);
        details->Set("key", item->Get("key"));
    }
    CopyIfMissing(*item, *details, "playQueueItemID");
    if (details->containerProperties.Find("identifier") == "com.tavuapp.system")
        details->containerProperties.Set("identifier", item->containerProperties.Get("identifier"));
    details->isDetailedItem = true;

    if (!item->IsMediaSynthesized()) co_return document;
    co_return std::make_shared<TavuContainer>(*document, TavuContainer::Items{details});
}

}  // namespace TavuNet
