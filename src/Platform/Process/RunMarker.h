#pragma once

#include <QString>

namespace Platform {

/// How the last run of this program ended.
enum class PreviousExecutionState {
    NotRunning = 0,    ///< it crashed while it was in use, or there was none
    Terminated = 3,    ///< by the system: the session ended, or the machine while it slept
    ClosedByUser = 4,  ///< with its window
};

/// A file of a few bytes that tells the next run how this one ended. It is written at once, and holds until this run
/// writes another state.
class RunMarker {
public:
    explicit RunMarker(QString file);

    PreviousExecutionState Previous() const { return previous_; }

    /// Stores what the next run finds if this one ends now.
    void Leave(PreviousExecutionState state) const;

private:
    const QString file_;
    PreviousExecutionState previous_ = PreviousExecutionState::NotRunning;
};

}  // namespace Platform
