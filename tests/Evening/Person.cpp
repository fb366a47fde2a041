#include "Person.h"

#include "Waiting.h"

#include <StandIn/FilmClock.h>

namespace Evening {

using namespace std::chrono_literals;

namespace {

bool IsNamed(const Thing& thing, const QString& name) {
    return thing.name.startsWith(name) &&
           (thing.name.size() == name.size() || QString(",.").contains(thing.name[name.size()]));
}

}  // namespace

std::optional<Thing> Person::Find(const QString& name) const {
    std::optional<Thing> found;  // the last match lies on top of the others
    for (const Thing& thing : reader_.Read())
        if (IsNamed(thing, name) && thing.Is(Thing::Enabled) && thing.role != Thing::Label &&
            thing.role != Thing::Heading)
            found = thing;
    return found;
}

void Person::Press(const QString& name) {
    QRect place;
    WaitFor("\"" + name + "\" to press", [&] {
        const auto thing = Find(name);
        const QRect before = std::exchange(place, thing ? reader_.PlaceOf(*thing) : QRect());
        return thing && place == before && QRect({}, Desktop::Size).contains(place.center());  // it no longer moves
    });
    desktop_.Click(place.center());
}

void Person::Fill(const QString& name, const QString& text) {
    Press(name);
    WaitFor("the cursor in \"" + name + '"', [&] {
        const auto field = Find(name);
        return field && field->Is(Thing::Focused);
    });
    desktop_.Press("ctrl+a");  // so that typing replaces the old text
    desktop_.Type(text);
}

void Person::See(const QString& name) {
    WaitFor("\"" + name + '"', [&] {
        return std::ranges::any_of(reader_.Read(), [&](const Thing& thing) { return IsNamed(thing, name); });
    });
}

QStringList Person::Names() const {
    QStringList names;
    for (const Thing& thing : reader_.Read()) names << thing.name;
    return names;
}

std::optional<std::chrono::milliseconds> Person::FilmTime() { return StandIn::ReadClock(desktop_.Look()); }

void Person::WatchFilm() {
    std::optional<std::chrono::milliseconds> start;
    WaitFor("a film that goes on, with sound", [&] {
        const auto now = FilmTime();
        const bool goesOn = start && now && *now > *start && *now < *start + 1min;
        if (!goesOn) start = now;
        return goesOn && *now > 0s && desktop_.Listen().loudness > Desktop::Silence;
    });
}

}  // namespace Evening
