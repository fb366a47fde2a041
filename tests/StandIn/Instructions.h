#pragma once

#include "Documents.h"

#include <map>
#include <mutex>

namespace StandIn {

/// What the server shall say or do from now on, whatever it thinks itself. Tests give instructions, and so does
/// whoever sits in front of Tavu: `curl "$TAVU_SERVER/instruct/timeline?terminationCode=2006&terminationText=Bedtime"`.
class Instructions {
public:
    /// "decision?generalDecisionCode=2500&times=1"; without a query the subject is free again.
    void Give(const QByteArray& instruction);

    /// What was said about `subject`, counted as done once more. With "about=260" it is for that version only.
    Address Take(const char* subject, const QByteArray& mediaId = {});

private:
    std::mutex mutex_;
    std::map<QByteArray, std::pair<QByteArray, int>> instructions_;  // and how often they still hold
};

}  // namespace StandIn
