#pragma once

#include "Documents.h"

#include <QUrl>

namespace StandIn {

/// Whom Jane knows, and who else has an account. Everybody says what he is told, but Tobias wants no recommendations.
class Friends {
public:
    enum Relation { Stranger, Received, Friend, Sent };  // of invitations: by Jane, or to him

    HttpAnswer List(Relation relation) const;
    /// False when there is nobody like that.
    bool Change(const QByteArray& id, Relation from, Relation to);
    /// By name or address. What is wrong with that; empty when he is invited now.
    QByteArray Invite(const QByteArray& name);
    bool TakesRecommendations(const QByteArray& playlistId) const;

    QUrl pictures;  // where the faces are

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
