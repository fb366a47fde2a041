#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/PlayQueue.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// A place on the way to the present page, in the heading of the shell. Choosing it leads back there. A plain value.
class NavigationItem {
public:
    /// What can be opened there: an item, a play queue; empty when there is nothing (any more).
    using Target = NavigationParameter;

    /// Only a name. An empty one continues the trail of the page before.
    explicit NavigationItem(QString title) : title_(std::move(title)) {}
    /// A page that always has the same name.
    NavigationItem(NavigationPage page, QString title) : title_(std::move(title)), staticPageType_(page) {}
    NavigationItem(QString title, std::shared_ptr<TavuNet::TavuItem> item);
    /// Leads to the page that plays it.
    NavigationItem(QString title, std::shared_ptr<PlayQueue> queue);
    /// The first item of the container at `containerKey`, on the server of `item`.
    NavigationItem(const std::shared_ptr<TavuNet::TavuItem>& item, QString title, QString containerKey);
    /// The library section that the container belongs to.
    static NavigationItem ForSectionOf(const TavuNet::TavuContainer& container);

    const QString& Title() const { return title_; }
    std::optional<NavigationPage> StaticPageType() const { return staticPageType_; }
    /// Never fails: what goes wrong is logged, and then there is no target.
    Async::Task<Target> GetNavigationItemAsync() const;

    /// Whether both lead to the same place.
    bool IsLogicallyIdentical(const NavigationItem& other) const;

private:
    QString title_;
    std::optional<NavigationPage> staticPageType_;
    QString sectionId_;
    QString containerKey_;
    std::shared_ptr<TavuNet::TavuItem> item_;  ///< the target, or what belongs to the server of the other two
    std::shared_ptr<PlayQueue> queue_;
    TavuNet::TavuClient::Pointer client_;
};

/// How a page's trail goes on from the one before: an entry without a title stands for that, and one that was in it
/// already cuts it back there.
std::vector<NavigationItem> ContinueTrail(const std::vector<NavigationItem>& previous,
                                          const std::vector<NavigationItem>& trail);

}  // namespace Tavu
