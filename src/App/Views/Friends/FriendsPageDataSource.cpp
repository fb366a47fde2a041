#include "FriendsPageDataSource.h"

#include "SendFriendRequestPopup.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/PageBase.h>
#include <App/Popups/TryOrTell.h>
#include <Async/Together.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Account/MyTavuFriendClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

/// An action in the menu of a person: accept, reject, defriend, cancel.
struct FriendsPageDataSource::Action {
    const char* name;
    QString text;
    const char* glyph;
    Async::Task<> (MyTavuFriendClient::*request)(const QString& id) const;
    // The question that the user has to confirm first; empty for actions that can be undone.
    QString title = {};
    QString question = {};
};

FriendsPageDataSource::FriendsPageDataSource()
    : StatusPane(StatusPivot::Friends, tr("Friends"),
                 QUrl("qrc:/qt/qml/Tavu/App/Views/Friends/FriendsStatusControl.qml")) {
    AddCommand(addFriend_);
    connect(addFriend_.get(), &Command::triggered, this, &FriendsPageDataSource::AddFriend);
    const auto update = [this] {
        addFriend_->SetEnabled(IsSignedIn());
        emit propertiesChanged();
    };
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this, update);
    update();
}

bool FriendsPageDataSource::IsSignedIn() const { return TavuServerManager::Current()->MyTavuAccount().IsSignedIn(); }

Async::Task<> FriendsPageDataSource::RefreshStateAsync(std::stop_token) {
    return AwaitAndIgnoreCancellation(LoadFriendsAsync(run_.Begin()));
}

Async::Task<> FriendsPageDataSource::LoadFriendsAsync(std::stop_token run) {
    try {
        const MyTavuFriendClient client;
        const auto received = client.GetFriendRequestsAsync(run);
        const auto friends = client.GetFriendsAsync(run);
        const auto sent = client.GetSentFriendRequestsAsync(run);
        co_await Async::All(received, friends, sent);
        std::vector<std::pair<FriendType, FriendItemDataSource::Person>> people;
        for (const auto& person : co_await received) people.emplace_back(FriendType::IncomingRequest, person);
        for (const auto& person : co_await friends) people.emplace_back(FriendType::Friend, person);
        for (const auto& person : co_await sent) people.emplace_back(FriendType::OutgoingRequest, person);
        SmartRefresh(
            *friends_, people,
            Merge{
                // Without the type, so that the focus stays with a person whose invitation is accepted.
                .key = [](const auto& person) { return person.second->Get("id"); },
                .rowKey = [](const FriendItemDataSource& row) { return row.Item()->Get("id"); },
                .make =
                    [](const auto& person) { return Async::Make<FriendItemDataSource>(person.second, person.first); },
                .update = [](FriendItemDataSource& row,
                             const auto& person) { row.SetItem(person.second, person.first); },
            });
        SetLoadFailed(false);
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Failed("getting friends");
        SetLoadFailed(true);
    }
}

void FriendsPageDataSource::AddFriend() { LogExceptionIfFaulted(AddFriendAsync()); }

Async::Task<> FriendsPageDataSource::AddFriendAsync() {
    if (!Page() || !Page()->CanShowPopup()) co_return;
    const auto popup = Async::Make<SendFriendRequestPopup>();
    if (co_await popup->ShowAsync(PageScope().Token()) == SendTextPopupOutcome::Sent) co_await RefreshStateAsync({});
}

std::vector<FriendsPageDataSource::Action> FriendsPageDataSource::GetActions(const FriendItemDataSource& person) {
    using Client = MyTavuFriendClient;
    const QString name = person.Username();
    const auto text = [&](const char* key) { return Resources::GetString(key).arg(name); };
    switch (person.Type()) {
        case FriendType::IncomingRequest:
            return {{"accept", text("FriendItemDataSource_AcceptText_AcceptInvitation"), "check-lg",
                     &Client::AcceptFriendRequestAsync},
                    {"reject", Resources::GetString("FriendItemDataSource_RejectText_RejectInvitation"), "x-lg",
                     &Client::RejectFriendRequestAsync, tr("Reject"),
                     tr("Are you sure you want to reject the invitation from %1?").arg(name)}};
        case FriendType::Friend:
            return {{"defriend", text("FriendItemDataSource_DefriendText_Defriend"), "person-x",
                     &Client::DeleteFriendAsync, tr("Defriend"),
                     tr("Are you sure you want to defriend %1?").arg(name)}};
        default:
            return {{"cancel", text("FriendItemDataSource_CancelText_CancelInvitationTo"), "x-lg",
                     &Client::CancelSentFriendRequestAsync}};
    }
}

void FriendsPageDataSource::OpenMenu(FriendItemDataSource* person, QPointF place) {
    if (!person || !Page()) return;
    const std::shared_ptr<FriendItemDataSource> row(person->KeepAlive(), person);
    TavuMenuFlyout::Commands lines;
    for (const Action& action : GetActions(*person)) {
        const auto line = Async::Make<Command>(action.name, action.text, action.glyph);
        connect(line.get(), &Command::triggered, this,
                [this, row, action] { LogExceptionIfFaulted(PerformFriendActionAsync(row, action)); });
        lines.push_back(line);
    }
    Page()->OpenFlyout(std::move(lines), {place, QSizeF()});
}

Async::Task<> FriendsPageDataSource::PerformFriendActionAsync(std::shared_ptr<FriendItemDataSource> person,
                                                              Action action) {
    if (!action.question.isEmpty()) {
        auto question = SimpleYesNoDialog(action.title, action.question);
        question.token = PageScope().Token();
        if (co_await Dialogs::AskAsync(question) != SimpleYesNoDialogOutcome::Yes) co_return;
    }
    const auto request = (MyTavuFriendClient().*action.request)(person->Item()->Get("id"));
    co_await TryOrTellAsync(tr("Error"), request, Page() ? Page()->ProgressBar() : nullptr);
    co_await RefreshStateAsync({});  // after a failure, too: another device may have changed the list
}

}  // namespace Tavu
