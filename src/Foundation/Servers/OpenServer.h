#pragma once

#include <Async/Task.h>

#include <QString>

namespace Tavu {

/// Adds the media server at `address` ("http://127.0.0.2:32400"), as if the user had typed it in, and makes it the
/// primary one. For who knows it beforehand: `./run --sample`, tests.
Async::Task<> OpenServerAsync(QString address, std::stop_token token);

}  // namespace Tavu
