#include "HttpBinaryTransfer.h"

#include "HttpStatus.h"
#include "Paths.h"
#include "TavuHttpClient.h"

#include <Async/Scope.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tracing/Log.h>

#include <QFile>

#include <unistd.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;
using Response = std::shared_ptr<TavuHttpResponse>;
using enum BinaryTransferOutcome;

constexpr Log transferLog{"HttpBinaryTransfer"};
constexpr qint64 blockSize = 4 << 20;
constexpr auto longestSilence = 30s;
constexpr qint64 comparedSize = 64 << 10;
constexpr auto pauseInterval = 500ms;

struct BinaryTransferException : TavuException {
    BinaryTransferException(BinaryTransferOutcome outcome, const QString& message)
        : TavuException(message), outcome(outcome) {}

    BinaryTransferOutcome outcome;
};

void CheckNetwork(bool allowMetered) {
    if (!GetInternetConnectionProfile())
        throw BinaryTransferException(NetworkError, "Unable to get current network profile");
    if (!allowMetered && IsNetworkMetered())
        throw BinaryTransferException(
            NetworkError,
            "Current network profile is cellular, but configuration prohibits cellular data usage over sync");
}

/// Whether the answer to a range request from `offset` on contains another range, or says that there is no such range.
bool HasWrongRange(const TavuHttpResponse& response, qint64 offset) {
    if (response.StatusCode() == 416) return true;
    const QByteArray begin = "bytes " + QByteArray::number(offset) + '-';
    return response.StatusCode() == 206 && !response.Headers().Get("Content-Range").startsWith(begin);
}

Async::Task<Response> SendAsync(TavuHttpRequest request, std::stop_token token) {
    const TavuHttpClient client{.timeout = Timeouts::HttpBinaryTransfer,
                                .automaticDecompression = false,
                                .expectsLargeFile = true,
                                .userAgent = "Tavu/0.1"};
    return client.SendAsync(request, token);
}

Async::Task<Response> AskAsync(QString address, qint64 offset, std::stop_token token) {
    if (offset) transferLog.Verbose("Requesting {0} resumed at {1}", address, offset);
    else transferLog.Verbose("Requesting {0}", address);
    TavuHttpRequest request{.url = ParseAddress(address)};
    if (offset) request.rangeBegin = offset;
    return SendAsync(request, token);
}

/// Fails unless the answer is a file, or the rest of one, of a known length: otherwise a broken connection would look
/// like the end of the file.
void CheckAnswer(const TavuHttpResponse& response, const QString& address) {
    if (response.IsFromStranger())
        throw BinaryTransferException(ServerError, "Redirects to different hosts are not supported: " + address +
                                                       " -> " + response.Url().toString());
    const int status = response.StatusCode();
    if (status >= 300 && status <= 307)
        throw BinaryTransferException(ServerError, QStringLiteral("Server redirect %1 without a Location header: %2")
                                                       .arg(status)
                                                       .arg(QString(response.Headers().Get("Location"))));
    if (!response.IsSuccessStatusCode()) {
        const QString reason = response.StatusReason();
        throw BinaryTransferException(IsOutOfOrder(status) ? NetworkError : ServerError,
                                      QStringLiteral("Failed to transfer file with server response %1: %2")
                                          .arg(status)
                                          .arg(reason.isEmpty() ? QString(StandardReason(status)) : reason));
    }
    if (!response.ContentLength()) throw BinaryTransferException(ServerError, "The server does not say how long it is");
}

Async::Task<QByteArray> ReadBlockAsync(Response response, std::stop_token token) {
    Async::Scope patience(token);
    patience.EndAfter(longestSilence);
    co_return co_await response->ReadAsync(blockSize, patience.Token());
}

void Check(bool isWritten, const QFile& file) {
    if (!isWritten)
        throw BinaryTransferException(DiskError, "writing data to " + file.fileName() + ": " + file.errorString());
}

/// Compares the end of the partial file with the same range on the server. The server converts a film again when the
/// user chooses another quality, and the beginning of one version with the rest of the other would have the right size.
Async::Task<bool> IsOfSameFileAsync(QString address, QFile* file, std::stop_token token) {
    const qint64 size = file->size(), begin = std::max(qint64(0), size - comparedSize);
    const Response response =
        co_await SendAsync({.url = ParseAddress(address), .rangeBegin = begin, .rangeEnd = size - 1}, token);
    if (HasWrongRange(*response, begin)) co_return false;
    CheckAnswer(*response, address);
    if (response->StatusCode() != 206) co_return false;
    Check(file->seek(begin), *file);
    const QByteArray known = file->read(comparedSize);
    QByteArray present;
    while (present.size() < known.size()) {
        const QByteArray block = co_await ReadBlockAsync(response, token);
        if (block.isEmpty()) break;
        present += block;
    }
    if (present.startsWith(known)) co_return true;
    transferLog.Warning("{0} has changed, beginning anew", address);
    co_return false;
}

/// Returns `Success` or `Paused`. During a pause there is no connection, since the system would go on receiving
/// megabytes that nobody reads, and the server might not wait.
Async::Task<BinaryTransferOutcome> TransferAsync(HttpBinaryTransfer transfer, std::shared_ptr<qint64> written,
                                                 std::stop_token token) {
    Async::ThrowIfCanceled(token);
    if (BinaryTransferPause::IsWanted()) co_return Paused;
    CheckNetwork(transfer.allowMetered);
    QFile file(transfer.file);
    Check(file.open(QIODevice::ReadWrite | QIODevice::Unbuffered), file);
    qint64 offset = file.size();
    if (offset && !co_await IsOfSameFileAsync(transfer.address, &file, token)) offset = 0;
    Response response = co_await AskAsync(transfer.address, offset, token);
    if (offset && HasWrongRange(*response, offset)) {
        offset = 0;
        response = co_await AskAsync(transfer.address, offset, token);
    }
    CheckAnswer(*response, transfer.address);
    if (response->StatusCode() != 206) offset = 0;  // the server does not support ranges and sends the whole file

    const qint64 length = *response->ContentLength();
    transferLog.Verbose("Response {0} with content length {1}", response->StatusCode(), length);
    if (transfer.size && offset + length != transfer.size)
        throw BinaryTransferException(ServerError, QStringLiteral("%1 has %2 bytes instead of %3")
                                                       .arg(transfer.address)
                                                       .arg(offset + length)
                                                       .arg(transfer.size));
    if (transfer.begun) transfer.begun();
    Check(file.resize(offset) && file.seek(offset), file);
    while (true) {
        if (BinaryTransferPause::IsWanted() && file.pos() < offset + length) co_return Paused;
        const QByteArray block = co_await ReadBlockAsync(response, token);
        if (block.isEmpty()) break;
        Check(file.write(block) == block.size(), file);
        *written += block.size();
        if (transfer.progressed) transfer.progressed(file.pos(), offset + length);
    }
    // Afterwards the server is told that this device has the file, and may delete its own copy.
    Check(::fdatasync(file.handle()) == 0, file);
    co_return Success;
}

Async::Task<BinaryTransferOutcome> RunAsync(HttpBinaryTransfer transfer, std::stop_token token) {
    const auto written = std::make_shared<qint64>(0);
    const auto begin = std::chrono::steady_clock::now();
    try {
        const BinaryTransferOutcome outcome = co_await TransferAsync(transfer, written, token);
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
        transferLog.Debug("Transferred {0} bytes in {1:.2f} s at {2:.2f} kB/s", *written, time.count(),
                          double(*written) / 1024 / std::max(time.count(), 0.001));
        co_return outcome;
    } catch (const BinaryTransferException& failure) {
        transferLog.Error("{0}", failure.what());
        co_return failure.outcome;
    } catch (const std::exception&) {
        if (token.stop_requested()) co_return Cancelled;
        transferLog.Failed("after transferring {0} bytes from {1}", *written, transfer.address);
        co_return NetworkError;
    }
}

}  // namespace

Async::Task<BinaryTransferOutcome> HttpBinaryTransfer::RunAsync(std::stop_token token) const {
    return TavuNet::RunAsync(*this, std::move(token));
}

Async::Task<> BinaryTransferPause::WaitForEndAsync(std::stop_token token) {
    while (IsWanted()) co_await Async::Clock::Current().DelayAsync(pauseInterval, token);
}

}  // namespace TavuNet
