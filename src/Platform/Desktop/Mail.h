#pragma once

#include <Async/Task.h>

#include <QString>

namespace Platform {

struct Mail {
    QString recipient;  ///< may be empty
    QString subject;
    QString body;
    QString attachment;  ///< path of a file
};

/// Opens a message in the user's mail program, where the user can read, change and send it. Ends when the program has
/// accepted it; fails with a std::runtime_error when there is none. Main thread.
Async::Task<> ComposeMailAsync(Mail mail, std::stop_token token);

}  // namespace Platform
