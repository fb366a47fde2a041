#include "Person.h"

#include "Waiting.h"

#include <StandIn/FilmClock.h>

namespace Evening {

using namespace std::chrono_literals;

namespace {

bool IsNamed(const AccessibleObject& object, const QString& name) {
    return object.name.startsWith(name) &&
           (object.name.size() == name.size() || QString(",.").contains(object.name[name.size()]));
}

}  // namespace

std::optional<AccessibleObject> Person::Find(const QString& name) const {
    std::optional<AccessibleObject> found;  // the last match lies on top of the others
    for (const AccessibleObject& object : reader_.Read())
        if (IsNamed(object, name) && object.Is(AccessibleObject::Enabled) && object.role != AccessibleObject::Label &&
            object.role != AccessibleObject::Heading)
            found = object;
    return found;
}

void Person::Press(const QString& name) {
    QRect place;
    WaitFor("\"" + name + "\" to press", [&] {
        const auto object = Find(name);
        const QRect before = std::exchange(place, object ? reader_.PlaceOf(*object) : QRect());
        return object && place == before && QRect({}, Desktop::Size).contains(place.center());  // it no longer moves
    });
    desktop_.Click(place.center());
}

void Person::Fill(const QString& name, const QString& text) {
    Press(name);
    WaitFor("the cursor in \"" + name + '"', [&] {
        const auto field = Find(name);
        return field && field->Is(AccessibleObject::Focused);
    });
    desktop_.Press("ctrl+a");  // so that typing replaces the old text
    desktop_.Type(text);
}

void Person::See(const QString& name) {
    WaitFor("\"" + name + '"', [&] {
        return std::ranges::any_of(reader_.Read(),
                                   [&](const AccessibleObject& object) { return IsNamed(object, name); });
    });
}

QStringList Person::Names() const {
    QStringList names;
    for (const AccessibleObject& object : reader_.Read()) names << object.name;
    return names;
}

std::optional<std::chrono::milliseconds> Person::FilmTime() { return StandIn::ReadClock(desktop_.TakeScreenshot()); }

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
