#pragma once

#include <QString>

#include <cstdlib>
#include <optional>

namespace Tavu {

/// A link that another program shares with Tavu, to be added to the user's watch-later list: `tavu https://…`. The
/// process started for it does nothing else, and reports the result in its log and by its exit status. Main thread
/// only.
class ShareOperation {
public:
    /// None when the argument is not a web link.
    static std::optional<ShareOperation> FromArgument(const QString& argument);

    /// Empty when the argument begins like a web link but is invalid.
    const QString& WebLink() const { return webLink_; }

    /// The link was added to the list.
    void ReportCompleted();
    void ReportError(const QString& error);
    /// Failure unless `ReportCompleted` was called, so also when the user cancelled.
    int ExitStatus() const { return isCompleted_ ? EXIT_SUCCESS : EXIT_FAILURE; }

private:
    QString webLink_;
    bool isCompleted_ = false;
};

}  // namespace Tavu
