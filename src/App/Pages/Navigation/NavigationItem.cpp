#include "NavigationItem.h"

#include <App/Model/Items/LibraryItems.h>
#include <Foundation/Servers/LibrarySections.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The first item of the container at `key`; empty without one.
Async::Task<NavigationItem::Target> FindFirstItemAsync(TavuClient::Pointer client, QString key) {
    if (!client) co_return {};
    try {
        const auto container = co_await client->GetContainerAsync(key);
        if (!container->Children().empty()) co_return container->Children().front();
    } catch (const std::exception&) {
        Log("NavigationItem").Failed("unable to navigate to page at {0}", key);
    }
    co_return {};
}

Async::Task<NavigationItem::Target> FindSectionAsync(TavuClient::Pointer client, QString id) {
    if (!client) co_return {};
    try {
        const auto container = co_await client->GetContainerAsync("/library/sections");
        for (const auto& section : container->Children())
            if (section->LibrarySectionUuid() == id) co_return section;
        const QString message =
            QStringLiteral("[NavigationItem] - Could not find section '%1' on %2").arg(id, client->ToString());
        TavuTrace::Warning(message.toStdString());
        CrashReportHelper::LogMessage(message, CrashReportLogLevel::Warning);
    } catch (const std::exception&) {
        Log("NavigationItem").Failed("unable to navigate to library section ID {0}", id);
    }
    co_return {};
}

}  // namespace

NavigationItem::NavigationItem(QString title, std::shared_ptr<TavuItem> item)
    : title_(std::move(title)), item_(std::move(item)) {}

NavigationItem::NavigationItem(QString title, std::shared_ptr<PlayQueue> queue)
    : title_(std::move(title)), queue_(std::move(queue)) {}

NavigationItem::NavigationItem(const std::shared_ptr<TavuItem>& item, QString title, QString containerKey)
    : title_(std::move(title)), containerKey_(std::move(containerKey)), client_(TavuClient::FromItem(*item)) {}

NavigationItem NavigationItem::ForSectionOf(const TavuContainer& container) {
    const QString id = container.Get("librarySectionUUID");
    const auto known = LibrarySections::Find(id);
    const QString title = container.Get("librarySectionTitle");
    NavigationItem section(ToLibrarySectionTitle(container, title.isEmpty() && known ? known->GetTitle() : title));
    section.sectionId_ = id;
    section.client_ = TavuClient::FromItem(container);
    return section;
}

std::shared_ptr<TavuItem> NavigationItem::SectionInMenu() const { return LibrarySections::Find(sectionId_); }

Async::Task<NavigationItem::Target> NavigationItem::GetNavigationItemAsync() const {
    const auto known = [](Target target) -> Async::Task<Target> { co_return target; };
    const auto section = SectionInMenu();
    if (section && client_ && section->Client()->DeviceId() == client_->DeviceId()) return known(section);
    if (!sectionId_.isEmpty()) return FindSectionAsync(client_, sectionId_);
    if (!containerKey_.isEmpty()) return FindFirstItemAsync(client_, containerKey_);
    return known(item_ ? Target(item_) : queue_ ? Target(queue_) : Target());
}

bool NavigationItem::IsLogicallyIdentical(const NavigationItem& other) const {
    if (staticPageType_ && other.staticPageType_) return staticPageType_ == other.staticPageType_;
    if (!sectionId_.isEmpty() && !other.sectionId_.isEmpty()) return sectionId_ == other.sectionId_;
    if (!containerKey_.isEmpty() && !other.containerKey_.isEmpty()) return containerKey_ == other.containerKey_;
    if (item_ && other.item_) return item_ == other.item_;
    return !title_.isEmpty() && title_ == other.title_;
}

std::vector<NavigationItem> ContinueTrail(const std::vector<NavigationItem>& previous,
                                          const std::vector<NavigationItem>& trail) {
    std::vector<NavigationItem> titled;
    std::ranges::copy_if(trail, std::back_inserter(titled), [](const auto& place) { return !place.Title().isEmpty(); });
    if (previous.empty() || titled.size() == trail.size()) return titled;
    if (titled.empty()) return previous;

    const auto isLast = [&](const NavigationItem& place) { return place.IsLogicallyIdentical(titled.back()); };
    const auto match = std::find_if(previous.rbegin(), previous.rend(), isLast);
    if (match != previous.rend()) return {previous.begin(), match.base()};
    std::vector<NavigationItem> continued = previous;
    continued.insert(continued.end(), titled.begin(), titled.end());
    return continued;
}

}  // namespace Tavu
