#pragma once

#include <QString>

#include <exception>

namespace Tavu {

/// Tells people why something failed: "Attic has a problem (error 500)". The request layer writes its own messages for
/// the log; all others, like those of servers, stay as they are. `server` is the name of the server that was asked, for
/// failures that do not name one: `AccountServiceName()` when that was the account service.
QString FailureText(const std::exception_ptr& failure = std::current_exception(), const QString& server = {});

QString AccountServiceName();

}  // namespace Tavu
