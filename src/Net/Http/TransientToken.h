#pragma once

#include "TavuClient.h"

/// Short-lived tokens that another player gets in place of the user's own.
namespace TavuNet {

/// Valid for an hour; empty when the server gives none.
Async::Task<QString> CreateTransientTokenAsync(TavuClient client);

inline bool IsTransientToken(const QString& token) { return token.startsWith("transient-"); }

}  // namespace TavuNet
