#pragma once

#include <QString>

namespace Platform {

/// How the last run of this program ended.
enum class PreviousExecutionState {
    NotRunning = 0,    ///< it crashed while it was in use, or there was none
    Terminated = 3,    ///< by the system: the session ended, or the machine while it slept
    ClosedByUser = 4,  ///< with its window
};

/// A file that says so to the next run, a few bytes, written at once. It stands until this run says something else.
class RunMarker {
public:
    explicit RunMarker(QString file);

    PreviousExecutionState Previous() const { return previous_; }

    /// What the next run is to find when this one ends now.
    void Leave(PreviousExecutionState state) const;

private:
    const QString file_;
    PreviousExecutionState previous_ = PreviousExecutionState::NotRunning;
};

}  // namespace Platform
