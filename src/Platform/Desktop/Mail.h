#pragma once

#include <Async/Task.h>

#include <QString>

namespace Platform {

struct Mail {
    QString recipient;  ///< empty for nobody yet
    QString subject;
    QString body;
    QString attachment;  ///< path of a file
};

/// Lets the user's mail program show a message that he can read, change and send. Ends when the program has taken it;
/// fails with a std::runtime_error when there is none. Main thread.
Async::Task<> ComposeMailAsync(Mail mail, std::stop_token token);

}  // namespace Platform
