#pragma once

#include <Platform/Storage/FileLock.h>

#include <QByteArrayList>

/// A file for usage events that could not be sent, which all our processes share. Each line is a list of events, as
/// `TavuNet::ConvertRequestsToJson` writes it. The functions belong on the thread pool; they fail with a
/// `std::runtime_error` and then leave the file as it was.
namespace Tavu::MetricsFile {

inline constexpr qint64 SizeLimit = 1 << 20;  ///< in bytes; nothing is appended to a larger file

void Append(const QByteArray& events);

/// Only one process at a time sends what is in the file. Others may still append to it.
struct Sending {
    Platform::FileLock turn;
    QByteArrayList lines;  ///< empty while another process is sending; a damaged line is an empty text
};
Sending BeginSending();
/// Removes the first lines. Only for the process that is sending.
void RemoveLines(int count);

}  // namespace Tavu::MetricsFile
