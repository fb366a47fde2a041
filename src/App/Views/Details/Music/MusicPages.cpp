#include "MusicPages.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/TavuTrace.h>

#include <QKeyEvent>

namespace Tavu {

using namespace TavuNet;

Async::Task<> PlayVideoAtAsync(PageBase& page, std::shared_ptr<TavuItem> item, QString address, QString origin) {
    const QString title = QObject::tr("Unable to play media");
    std::shared_ptr<TavuContainer> answer;
    QString failure;
    {
        const ProgressBarScope busy(&page);
        try {
            answer = co_await TavuClient::FromItem(*item)->GetContainerAsync(address, page.PageScope().Token());
        } catch (const TavuException& exception) {
            if (IsOperationCanceledException(std::current_exception())) throw;
            failure = exception.what();
            TavuTrace::Error("[{0}] - Getting container at {1}: {2}", page.ClassName(), address, failure);
        }
    }
    if (answer && answer->Children().empty()) failure = QObject::tr("There is no media available for playback");
    if (!failure.isEmpty()) co_return co_await ShowSimpleDialogAsync(title, failure);
    co_await PlayMediaAsync(page, {.container = answer, .selectedItem = answer->Children().front(), .origin = origin});
}

bool IsPlayAllKey(const QKeyEvent& event) {
    return event.type() == QEvent::KeyPress && event.key() == Qt::Key_P && event.modifiers() == Qt::ControlModifier;
}

}  // namespace Tavu
