#pragma once

#include "Documents.h"

#include <map>
#include <mutex>

namespace StandIn {

/// Answers and behaviour that are imposed on the server in place of its own, by tests or by hand: `curl
/// "$TAVU_SERVER/instruct/timeline?terminationCode=2006&terminationText=Bedtime"`.
class Instructions {
public:
    /// "decision?generalDecisionCode=2500&times=1"; without a query the server decides about this subject itself again.
    void Give(const QByteArray& instruction);

    /// The instruction for `subject`; each call uses up one of its "times". With "about=260" it is only for the media
    /// with that id.
    Address Take(const char* subject, const QByteArray& mediaId = {});

private:
    std::mutex mutex_;
    std::map<QByteArray, std::pair<QByteArray, int>> instructions_;  // by subject, with the uses that are left
};

}  // namespace StandIn
