#pragma once

#include "Documents.h"

#include <QUrl>

namespace StandIn {

/// Jane's friends, open invitations, and strangers with an account whom she can invite. Tobias accepts no
/// recommendations.
class Friends {
public:
    enum Relation { Stranger, Received, Friend, Sent };  // Received and Sent: open invitations to and from Jane

    HttpAnswer List(Relation relation) const;
    /// False when no person with this id has the relation `from`.
    bool Change(const QByteArray& id, Relation from, Relation to);
    /// Invites a person by name or email address. Returns why that is impossible, or nothing.
    QByteArray Invite(const QByteArray& name);
    bool TakesRecommendations(const QByteArray& playlistId) const;

    QUrl pictures;  // base address of the pictures of people

private:
    struct Person {
        QByteArray name;
        QByteArray face;
        Relation relation = Stranger;
        bool isRestricted = false;
        bool takesRecommendations = true;

        QByteArray Address() const { return face + '@' + name.split(' ').last().toLower() + ".example"; }
    };
    QByteArray IdOf(const Person& person) const { return Number(2001 + (&person - people_.data())); }
    static QByteArray PlaylistOf(const Person& person) { return "for-" + person.face; }

    std::vector<Person> people_ = {
        {"Wren Castellane", "wren", Received},
        {"Bram Oduya", "bram", Friend},
        {"Liv Moretti", "liv", Friend},
        {"Mateo Lindqvist", "mateo", Friend},
        {"Tobias Okafor", "tobias", Friend, false, false},
        {"Mia", "june", Friend, true},
        {"Asha Verhoeven", "asha", Sent},
        {"Ines Halvorsen", "ines"},
        {"Jonas Petrov", "jonas"},
    };
};

}  // namespace StandIn
