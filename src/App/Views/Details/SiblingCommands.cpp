#include "SiblingCommands.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

SiblingCommands::SiblingCommands(PageBase& page, const QString& previous, const QString& next) : page_(page) {
    const auto add = [&](int index, const char* name, const QString& text, const QString& toolTip, const char* glyph,
                         const PlayerOrder::Any& order) {
        const auto command = Async::Make<Command>(name, text, glyph);
        command->SetToolTip(toolTip);
        QObject::connect(command.get(), &Command::triggered, &page,
                         [this, order] { TavuNet::LogExceptionIfFaulted(ObeyAsync(order)); });
        page.Chrome().Commands()->Insert(index, command);
    };
    add(0, "goToPrevious", QObject::tr("Previous"), previous, "chevron-left", PlayerOrder::SkipPrevious());
    add(1, "goToNext", QObject::tr("Next"), next, "chevron-right", PlayerOrder::SkipNext());
}

Async::Task<> SiblingCommands::ObeyAsync(PlayerOrder::Any order) {
    const auto* data = dynamic_cast<ITavuItemDataSource*>(page_.UntypedDataSource());
    if (!data || !data->Item()) co_return;
    const int offset = PlayerOrder::Kinds::Of<PlayerOrder::SkipNext, PlayerOrder::StepForward>().Has(order) ? 1 : -1;
    const auto life = page_.KeepAlive();
    const ProgressBarScope busy(&page_);
    try {
        const auto sibling = co_await GetSiblingAsync(data->Item(), offset, page_.PageScope().Token());
        co_await NavigateByItemAsync(page_, sibling);
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (!TavuNet::IsOperationCanceledException(exception))
            page_.Trace().Failed(exception, "getting {0} container",
                                 data->Item()->IsEpisodeItem() ? "episode" : "season");
    }
}

}  // namespace Tavu
