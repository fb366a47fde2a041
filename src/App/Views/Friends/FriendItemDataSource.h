#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

enum class FriendType { Friend = 0, IncomingRequest = 1, OutgoingRequest = 2 };

/// A friend of the user, or a person with an open invitation from or to the user. Main thread only.
class FriendItemDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString username READ Username NOTIFY propertiesChanged)
    Q_PROPERTY(QString email READ Email NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString invitation READ Invitation NOTIFY propertiesChanged)

public:
    using Person = std::shared_ptr<TavuNet::TavuItem>;

    FriendItemDataSource(Person person, FriendType type) : item_(std::move(person)), type_(type) {}

    /// `<User id="7" username="wren" title="Wren Castellane" email="wren@castellane.example" thumb="https://…"
    /// recommendationsPlaylistId="12"/>`
    const Person& Item() const { return item_; }
    /// Replaces the data of this person by newer data of the account service.
    void SetItem(Person person, FriendType type) {
        item_ = std::move(person);
        type_ = type;
    }
    FriendType Type() const { return type_; }

    QString Username() const;
    QString Email() const { return item_->Get("email"); }
    /// The key of a picture; empty without one.
    QString Image() const;
    /// "Invited you" or "Invitation sent"; empty for a friend.
    QString Invitation() const;

private:
    Person item_;
    FriendType type_;
};

}  // namespace Tavu
