#include "RefreshCommand.h"

#include <App/Pages/PageBase.h>
#include <Foundation/Texts/Resources.h>

namespace Tavu {

void RefreshCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto refresh =
        Async::Make<Command>("refresh", Resources::GetString("PageBase_AddRefreshButton_Refresh"), "arrow-repeat");
    refresh->SetToolTip(Resources::GetString("PageBase_AddRefreshButton_Refresh__F5_"));
    QObject::connect(refresh.get(), &Command::triggered, &page, &PageBase::OnRefreshPress);
    commands.Add(refresh);
}

}  // namespace Tavu
