#include "PlayResumePopup.h"

#include <Net/Model/ItemQueries.h>

#include <QTime>

namespace Tavu {

QString PlayResumePopup::TitleText() const {
    const auto position = TavuNet::GetActualViewOffset(*item_).value_or(std::chrono::milliseconds());
    const QTime time = QTime(0, 0).addMSecs(int(position.count()));
    return tr("Resume playback from %1?").arg(time.toString(time.hour() > 0 ? "hh:mm:ss" : "mm:ss"));
}

}  // namespace Tavu
