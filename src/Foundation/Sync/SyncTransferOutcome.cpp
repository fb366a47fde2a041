#include "SyncTransferOutcome.h"

#include <Net/Tracing/Invariant.h>

#include <QCoreApplication>

namespace Tavu {

QString ToOutcomeString(SyncTransferOutcome outcome) {
    const auto tr = [](const char* text) { return QCoreApplication::translate("SyncTransferOutcome", text); };
    switch (outcome) {
        case SyncTransferOutcome::Success: return tr("success");
        case SyncTransferOutcome::NetworkError: return tr("transfer failed: network error");
        case SyncTransferOutcome::ServerError: return tr("transfer failed: server error");
        case SyncTransferOutcome::DiskError: return tr("transfer failed: disk error");
        case SyncTransferOutcome::FileTooLarge: return tr("transfer failed: file is too large");
        case SyncTransferOutcome::DiskQuotaReached: return tr("transfer failed: storage limit reached");
        case SyncTransferOutcome::DiskFull: return tr("transfer failed: out of disk space");
        case SyncTransferOutcome::MaxPathError: return tr("transfer failed: max path exceeded");
        case SyncTransferOutcome::AlreadyTransferred:
        case SyncTransferOutcome::Cancelled: break;
    }
    TavuNet::Invariant::Assert(false, "an outcome that users see");
    return tr("transfer failed: unknown");
}

}  // namespace Tavu

template <>
std::string_view TavuNet::EnumName(Tavu::SyncTransferOutcome outcome) {
    using enum Tavu::SyncTransferOutcome;
    switch (outcome) {
        case Cancelled: return "Cancelled";
        case AlreadyTransferred: return "AlreadyTransferred";
        case Success: return "Success";
        case NetworkError: return "NetworkError";
        case ServerError: return "ServerError";
        case DiskError: return "DiskError";
        case FileTooLarge: return "FileTooLarge";
        case DiskQuotaReached: return "DiskQuotaReached";
        case DiskFull: return "DiskFull";
        case MaxPathError: return "MaxPathError";
    }
    return {};
}
