#pragma once

#include <Net/Tools/EnumNames.h>

namespace Tavu {

/// How the transfer of a file ended, or the move of all of them. The larger number is the more severe failure.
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
/// Something kept the file from this device.
constexpr bool IsLocalError(SyncTransferOutcome outcome) { return outcome > SyncTransferOutcome::Success; }

}  // namespace Tavu

/// Most of its values are none of those that this knows for all enumerations.
template <>
std::string_view TavuNet::EnumName(Tavu::SyncTransferOutcome outcome);
