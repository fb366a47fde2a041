#pragma once

#include <Async/Task.h>

#include <QString>

namespace Platform {

/// Lets the user choose a program that opens the file. Fails with a std::runtime_error when there is none. Main thread.
Async::Task<> OpenWithAsync(QString path, std::stop_token token);

}  // namespace Platform
