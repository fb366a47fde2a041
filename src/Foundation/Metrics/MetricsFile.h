#pragma once

#include <Platform/Storage/FileLock.h>

#include <QByteArrayList>

/// Usage events that could not be sent, in a file that all our processes share: a list of events a line, as
/// `TavuNet::ConvertRequestsToJson` writes it. Functions for the thread pool; they fail with a `std::runtime_error` and
/// leave the file as it was.
namespace Tavu::MetricsFile {

inline constexpr qint64 SizeLimit = 1 << 20;  ///< a file that is larger takes no more

void Append(const QByteArray& events);

/// One process at a time sends what is in the file. Others may still append to it.
struct Sending {
    Platform::FileLock turn;
    QByteArrayList lines;  ///< none while it is another's turn; a damaged line is empty
};
Sending BeginSending();
/// Removes the first lines, for whoever has the turn.
void RemoveLines(int count);

}  // namespace Tavu::MetricsFile
