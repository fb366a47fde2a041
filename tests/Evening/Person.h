#pragma once

#include "Desktop.h"
#include "ScreenReader.h"

#include <optional>

namespace Evening {

/// Somebody in front of the screen, who reads, clicks, types and waits. Names are as a screen reader says them, up to
/// the first comma or full stop: "Eleven Lanterns" for "Eleven Lanterns, 2025, unwatched".
class Person {
public:
    Person(Desktop& desktop, const ScreenReader& reader) : desktop_(desktop), reader_(reader) {}

    void Press(const QString& name);
    void Fill(const QString& name, const QString& text);
    /// Waits until something with this name is in a window.
    void See(const QString& name);
    QStringList Names() const;

    /// The running time that the film on the screen shows.
    std::optional<std::chrono::milliseconds> FilmTime();
    /// Waits until the film goes on, and its sound is heard.
    void WatchFilm();

private:
    std::optional<AccessibleObject> Find(const QString& name) const;

    Desktop& desktop_;
    const ScreenReader& reader_;
};

}  // namespace Evening
