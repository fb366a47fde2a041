#pragma once

#include <Net/Http/TavuHttpAnswer.h>

/// Answers with as much of a body as the request asks for, so that players can seek. These use the disk, so they belong
/// to the listener's thread or the pool.
namespace TavuNet {

/// `body` knows its size and can seek.
TavuHttpAnswer AnswerWithRange(const TavuHttpRequest& request, std::shared_ptr<QIODevice> body,
                               const QByteArray& contentType);
/// The same for a file. The status is 500 when it cannot be read.
TavuHttpAnswer AnswerWithFile(const TavuHttpRequest& request, const QString& path);

}  // namespace TavuNet
