#pragma once

#include <Net/Tools/EnumNames.h>

namespace Tavu {

/// How the transfer of a file ended, or the move of the whole storage. The larger number is the more severe failure.
enum class SyncTransferOutcome {
    Cancelled = -4,
    AlreadyTransferred = -1,
    Success = 0,
    NetworkError = 1,
    ServerError = 2,
    DiskError = 10,
    FileTooLarge = 15,
    DiskQuotaReached = 99,
    DiskFull = 100,
    MaxPathError = 1000,
};

/// For users: "transfer failed: out of disk space".
QString ToOutcomeString(SyncTransferOutcome outcome);
/// Whether the transfer failed.
constexpr bool IsLocalError(SyncTransferOutcome outcome) { return outcome > SyncTransferOutcome::Success; }

}  // namespace Tavu

/// Most values are outside the range that the generic `EnumName` covers.
template <>
std::string_view TavuNet::EnumName(Tavu::SyncTransferOutcome outcome);
