#include "PreplayFacet.h"

#include <App/Pages/Commands/ShareMenu.h>
#include <App/Pages/Commands/StandardCommands.h>
#include <App/Popups/TryOrTell.h>
#include <App/Views/Friends/ShareWithOthers.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

std::shared_ptr<Command> PreplayFacet::Add(const char* name, const QString& text, const char* glyph, Place place,
                                           Execute execute) {
    const auto command = Async::Make<Command>(name, text, glyph);
    QObject::connect(command.get(), &Command::triggered, &page_, std::move(execute));
    page_.Chrome().Commands()->Add(command, place);
    return command;
}

void PreplayFacet::AddWatchedCommands() {
    const auto mark = [this](bool isWatched) {
        return [this, isWatched](const QRectF&) { LogExceptionIfFaulted(MarkWatchedAsync(isWatched)); };
    };
    markWatched_ = Add("markAsWatched", QObject::tr("Mark watched"), "check-lg", Place::NarrowBar, mark(true));
    markUnwatched_ = Add("markAsUnwatched", QObject::tr("Mark unwatched"), "eye-slash", Place::NarrowBar, mark(false));
}

void PreplayFacet::AddSyncCommand() {
    AddStandardCommands(*page_.Chrome().Commands(), page_, StandardAppBarButton::Sync);
}

void PreplayFacet::AddShareCommand() {
    Add("share", QObject::tr("Share"), "share", Place::More, [this](const QRectF& button) {
        if (Item()) OpenShareMenu(button);
    });
}

void PreplayFacet::OpenShareMenu(const QRectF& button) {
    auto lines = MakeShareMenu(GetShareData());
    const auto& account = TavuNet::TavuServerManager::Current()->MyTavuAccount();
    if (Item()->CanShare() && account.IsSignedIn() && !account.isRestricted) {
        const auto network = Async::Make<Command>("socialNetworks", QObject::tr("Social network"), "megaphone");
        QObject::connect(network.get(), &Command::triggered, &page_,
                         [this, button] { LogExceptionIfFaulted(ShareToSocialNetworkAsync(page_, Item(), button)); });
        lines.push_back(network);
    }
    page_.OpenFlyout(std::move(lines), button);
}

void PreplayFacet::AddDeleteCommand(Place place) {
    delete_ = Async::Make<DeleteCommand>(page_);
    page_.Chrome().Commands()->Add(delete_, place);
}

void PreplayFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    QObject* const visit = page.PageScope().Context();
    QObject::connect(&Data(), &BindableBase::propertiesChanged, visit, [this] { Update(); });
    QObject::connect(&Data(), &PageDataSource::isDataLoadedChanged, visit, [this] { Update(); });
    Update();
}

void PreplayFacet::Update() {
    if (delete_) delete_->SetItem(Item());
    if (!markWatched_) return;
    for (const auto& [command, isWatched] : {std::pair(markWatched_, true), std::pair(markUnwatched_, false)}) {
        command->SetHidden(!Data().WatchedStatus().CanMark(isWatched));
        command->SetEnabled(Data().IsDataLoaded());
    }
}

Async::Task<> PreplayFacet::MarkAsWatchedAsync(bool isWatched) {
    if (!markWatched_ || !Data().WatchedStatus().CanMark(isWatched)) co_return;
    page_.ReportClick(isWatched ? "markAsWatched" : "markAsUnwatched");
    co_await MarkWatchedAsync(isWatched);
}

Async::Task<> PreplayFacet::MarkWatchedAsync(bool isWatched) {
    const auto life = page_.KeepAlive();  // the user may leave the page meanwhile
    if (!Data().IsDataLoaded()) co_return;
    co_await TryAsync(Data().WatchedStatus().MarkWatchedAsync(isWatched));
    Data().OnPropertiesChanged();
}

Async::Task<> PreplayFacet::TryAsync(Async::Task<> work) {
    co_await TryOrTellAsync(QObject::tr("Error"), LeaveOrFailAsync(std::move(work)), page_.ProgressBar());
}

Async::Task<> PreplayFacet::LeaveOrFailAsync(Async::Task<> work) {
    const auto life = page_.KeepAlive();
    std::exception_ptr failure;
    try {
        co_return co_await work;
    } catch (const TavuNet::TavuException&) {
        failure = std::current_exception();
    }
    if (!co_await page_.LeaveIfGoneAsync(failure)) std::rethrow_exception(failure);
}

}  // namespace Tavu
