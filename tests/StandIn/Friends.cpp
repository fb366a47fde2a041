#include "Friends.h"

#include <algorithm>

namespace StandIn {

HttpAnswer Friends::List(Relation relation) const {
    pugi::xml_document document;
    pugi::xml_node list = AppendContainer(document);
    for (const Person& person : people_)
        if (person.relation == relation)
            Add(list.append_child("User"),
                {{"id", IdOf(person)},
                 {"title", person.name},
                 {"email", person.Address()},
                 {"thumb", pictures.resolved(QUrl("/library/pictures/people/" + person.face + ".jpg")).toEncoded()},
                 {"restricted", person.isRestricted ? "1" : "0"},
                 {"recommendationsPlaylistId", relation == Friend ? PlaylistOf(person) : ""}});
    return Answer(document);
}

bool Friends::Change(const QByteArray& id, Relation from, Relation to) {
    const auto person = std::ranges::find_if(
        people_, [&](const Person& person) { return person.relation == from && IdOf(person) == id; });
    if (person == people_.end()) return false;
    person->relation = to;
    return true;
}

QByteArray Friends::Invite(const QByteArray& name) {
    const auto person = std::ranges::find_if(
        people_, [&](const Person& person) { return person.name == name || person.Address() == name; });
    if (person == people_.end()) return "Nobody has this name or address";
    if (person->relation != Stranger) return person->name + " knows about it already";
    person->relation = Sent;
    return {};
}

bool Friends::TakesRecommendations(const QByteArray& playlistId) const {
    return std::ranges::any_of(people_, [&](const Person& person) {
        return person.relation == Friend && person.takesRecommendations && PlaylistOf(person) == playlistId;
    });
}

}  // namespace StandIn
