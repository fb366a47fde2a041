#pragma once

#include <QString>

#include <cstdlib>
#include <optional>

namespace Tavu {

/// A link that another program hands to Tavu, for the list of what to watch later: `tavu https://…`. The process that
/// it starts does nothing else, and tells how it went in its log and by its exit status. Main thread only.
class ShareOperation {
public:
    /// None for an argument that is meant for something else.
    static std::optional<ShareOperation> FromArgument(const QString& argument);

    /// Empty when the argument only began like a link.
    const QString& WebLink() const { return webLink_; }

    /// The link is on the list.
    void ReportCompleted();
    void ReportError(const QString& error);
    /// A failure unless it was completed: so also when the user gave up.
    int ExitStatus() const { return isCompleted_ ? EXIT_SUCCESS : EXIT_FAILURE; }

private:
    QString webLink_;
    bool isCompleted_ = false;
};

}  // namespace Tavu
