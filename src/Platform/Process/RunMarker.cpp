#include "RunMarker.h"

#include <QFile>

namespace Platform {

RunMarker::RunMarker(QString name) : file_(std::move(name)) {
    QFile file(file_);
    if (!file.open(QIODevice::ReadOnly)) return;
    const QByteArray text = file.readAll().trimmed();
    if (text == "terminated") previous_ = PreviousExecutionState::Terminated;
    else if (text == "closed") previous_ = PreviousExecutionState::ClosedByUser;
}

void RunMarker::Leave(PreviousExecutionState state) const {
    QFile file(file_);
    if (!file.open(QIODevice::WriteOnly)) return;  // then the next run begins anew
    switch (state) {
        case PreviousExecutionState::NotRunning: file.write("running\n"); break;
        case PreviousExecutionState::Terminated: file.write("terminated\n"); break;
        case PreviousExecutionState::ClosedByUser: file.write("closed\n"); break;
    }
}

}  // namespace Platform
