#pragma once

#include "FriendItemDataSource.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Views/Status/StatusPane.h>
#include <Async/Scope.h>

#include <QPointF>

namespace Tavu {

/// The friends of the signed-in user. People who have invited the user come first, those whom the user has invited
/// last. Main thread only.
class FriendsPageDataSource : public Tavu::StatusPane {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* friends READ FriendsData CONSTANT)
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)

public:
    FriendsPageDataSource();

    const ObservableCollection<FriendItemDataSource>& Friends() const { return *friends_; }
    bool IsSignedIn() const;

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override {
        return RefreshStateAsync(std::move(token));
    }
    /// Loads the list. A failure is logged, and the former list remains.
    Async::Task<> RefreshStateAsync(std::stop_token) override;

    /// Opens the menu of actions for a person. `place` is in window coordinates.
    Q_INVOKABLE void OpenMenu(Tavu::FriendItemDataSource* person, QPointF place);
    Q_INVOKABLE void AddFriend();

private:
    struct Action;

    ListModel* FriendsData() const { return friends_.get(); }
    Async::Task<> LoadFriendsAsync(std::stop_token run);
    Async::Task<> AddFriendAsync();
    static std::vector<Action> GetActions(const FriendItemDataSource& person);
    Async::Task<> PerformFriendActionAsync(std::shared_ptr<FriendItemDataSource> person, Action action);

    const std::shared_ptr<ObservableCollection<FriendItemDataSource>> friends_ =
        Async::Make<ObservableCollection<FriendItemDataSource>>();
    const std::shared_ptr<Command> addFriend_ = Async::Make<Command>("addFriend", tr("Add friend"), "person-plus");
    Async::Latest run_{Token()};
};

}  // namespace Tavu
