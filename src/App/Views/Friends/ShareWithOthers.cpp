#include "ShareWithOthers.h"

#include "FriendPickerPopup.h"
#include "ShareToSocialNetworkPopup.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/TryOrTell.h>
#include <App/Views/Status/StatusPage.h>
#include <Foundation/Texts/HelpPages.h>
#include <Net/Account/MyTavuFriendClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QDesktopServices>

namespace Tavu {

using namespace TavuNet;

namespace {

enum class LinkSocialNetworksDialogOutcome { Cancel = 0, Link = 1 };

Async::Task<> OfferToLinkAsync(std::stop_token visit) {
    const QString title = QObject::tr("No Social Networks Linked");
    if (helpPages.accountWebSite.isEmpty())
        co_return co_await ShowSimpleDialogAsync(title,
                                                 QObject::tr("Your Tavu account has no linked social networks."));
    using enum LinkSocialNetworksDialogOutcome;
    const auto outcome = co_await Dialogs::AskAsync<LinkSocialNetworksDialogOutcome>(
        {.name = "LinkSocialNetworksDialog",
         .title = title,
         .content = QObject::tr("Would you like to link a social network to your Tavu account?"),
         .commands = {{QObject::tr("Link"), Link}, {QObject::tr("Cancel"), Cancel}},
         .defaultOutcome = Cancel,
         .token = visit});
    if (outcome == Link) QDesktopServices::openUrl(helpPages.accountWebSite.resolved(QUrl("/users/edit#social")));
}

}  // namespace

Async::Task<> RecommendAsync(PageBase& page, std::shared_ptr<TavuItem> item, QRectF button) {
    const auto life = page.KeepAlive();
    const std::stop_token visit = page.PageScope().Token();
    const auto request = MyTavuFriendClient().GetFriendsAsync(visit);
    if (!co_await TryOrTellAsync(QObject::tr("Error reading friends list"), request, page.ProgressBar())) co_return;
    const auto friends = request.Get();
    if (friends.empty()) {
        co_await NavigationHelper::NavigateSafelyAsync<StatusPage>(page, StatusPivot::Friends);
        co_return;
    }
    const auto popup = Async::Make<FriendPickerPopup>(item, friends);
    popup->buttonOriginPoint = PageBase::GetDialogLocation(button);
    popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
    co_await popup->ShowAsync(visit);
}

Async::Task<> ShareToSocialNetworkAsync(PageBase& page, std::shared_ptr<TavuItem> item, QRectF button) {
    const auto life = page.KeepAlive();
    const std::stop_token visit = page.PageScope().Token();
    const auto request = MyTavuSocialNetworkClient().GetSocialNetworksAsync(visit);
    if (!co_await TryOrTellAsync(QObject::tr("Error reading social networks list"), request, page.ProgressBar()))
        co_return;
    TavuMenuFlyout::Commands lines;
    for (const auto& network : request.Get()->Children()) {
        if (!network->GetBoolean("linked")) continue;
        const auto line = Async::Make<Command>("socialNetwork", network->Get("title"));
        QObject::connect(line.get(), &Command::triggered, &page, [item, network, visit] {
            LogExceptionIfFaulted(Async::Make<ShareToSocialNetworkPopup>(*item, *network)->ShowAsync(visit));
        });
        lines.push_back(line);
    }
    if (lines.empty()) co_await OfferToLinkAsync(visit);
    else page.OpenFlyout(std::move(lines), button);
}

}  // namespace Tavu
