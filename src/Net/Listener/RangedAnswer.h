#pragma once

#include <Net/Http/TavuHttpAnswer.h>

/// Answers to range requests, which let players seek. These functions use the disk, so call them on the listener's
/// thread or the thread pool.
namespace TavuNet {

/// `body` must know its size and be able to seek.
TavuHttpAnswer AnswerWithRange(const TavuHttpRequest& request, std::shared_ptr<QIODevice> body,
                               const QByteArray& contentType);
/// The same for a file. The status is 500 when it cannot be read.
TavuHttpAnswer AnswerWithFile(const TavuHttpRequest& request, const QString& path);

}  // namespace TavuNet
