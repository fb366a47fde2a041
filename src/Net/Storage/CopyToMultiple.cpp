#include "CopyToMultiple.h"

#include <Async/Cancellation.h>
#include <Async/Together.h>
#include <Net/TavuException.h>

namespace TavuNet {

namespace {

Async::Task<> WriteAsync(QIODevice* destination, QByteArray block) {
    return Async::RunInBackground([destination, block] {
        if (destination->write(block) != block.size()) throw TavuException(destination->errorString());
    });
}

}  // namespace

Async::Task<> CopyToMultipleAsync(ReadBlock read, std::vector<QIODevice*> destinations, qint64 bufferSize) {
    QByteArray block = co_await read(bufferSize);
    while (!block.isEmpty()) {
        std::vector<Async::Task<>> writes;
        for (QIODevice* destination : destinations) writes.push_back(WriteAsync(destination, block));
        const auto next = read(bufferSize);
        co_await next.Ended();
        co_await Async::All(std::move(writes));
        block = co_await next;
    }
}

}  // namespace TavuNet
