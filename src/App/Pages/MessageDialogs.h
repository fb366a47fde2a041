#pragma once

#include <Async/Task.h>

#include <QStringList>

#include <optional>

namespace Tavu {

struct MessageDialog {
    QString title;
    QString text;
    QStringList commands;  ///< in the order of their buttons
};

/// Whoever can ask the user something in front of all pages.
class IMessageDialogs {
public:
    virtual ~IMessageDialogs() = default;

    /// The place of the command that the user chose; none when he closed the dialog, or when `token` did.
    virtual Async::Task<std::optional<int>> ShowAsync(MessageDialog dialog, std::stop_token token) = 0;
};

}  // namespace Tavu
