#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/PlayQueue.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// An entry of the trail (the breadcrumbs) in the heading of the shell. Choosing it opens that place. A plain value.
class NavigationItem {
public:
    /// What the entry opens: an item or a play queue; empty when there is nothing (any more).
    using Target = NavigationParameter;

    /// Only a title. An empty one continues the trail of the previous page.
    explicit NavigationItem(QString title) : title_(std::move(title)) {}
    /// A page that always has the same title.
    NavigationItem(NavigationPage page, QString title) : title_(std::move(title)), staticPageType_(page) {}
    NavigationItem(QString title, std::shared_ptr<TavuNet::TavuItem> item);
    /// Opens the page that plays the queue.
    NavigationItem(QString title, std::shared_ptr<PlayQueue> queue);
    /// The first item of the container at `containerKey`, on the server of `item`.
    NavigationItem(const std::shared_ptr<TavuNet::TavuItem>& item, QString title, QString containerKey);
    /// The library section that the container belongs to.
    static NavigationItem ForSectionOf(const TavuNet::TavuContainer& container);

    const QString& Title() const { return title_; }
    std::optional<NavigationPage> StaticPageType() const { return staticPageType_; }
    /// Whether the entry was made by `ForSectionOf`, and the server has said which section that is.
    bool IsSection() const { return !sectionId_.isEmpty(); }
    /// That section as the menu has it, also for a copy on this device; null when it is on another server.
    std::shared_ptr<TavuNet::TavuItem> SectionInMenu() const;
    /// Never fails: what goes wrong is logged, and then there is no target.
    Async::Task<Target> GetNavigationItemAsync() const;

    /// Whether both lead to the same place.
    bool IsLogicallyIdentical(const NavigationItem& other) const;

private:
    QString title_;
    std::optional<NavigationPage> staticPageType_;
    QString sectionId_;
    QString containerKey_;
    std::shared_ptr<TavuNet::TavuItem> item_;
    std::shared_ptr<PlayQueue> queue_;
    TavuNet::TavuClient::Pointer client_;
};

/// The title of an entry: `other`, such as "Episode", when the server has sent none or only blanks.
inline QString TitleOr(const QString& title, const QString& other) { return title.trimmed().isEmpty() ? other : title; }

/// Builds the trail of a page from that of the previous one. An entry without a title stands for the whole previous
/// trail. If the last entry with a title is in that trail already, the trail is cut off after it.
std::vector<NavigationItem> ContinueTrail(const std::vector<NavigationItem>& previous,
                                          const std::vector<NavigationItem>& trail);

}  // namespace Tavu
