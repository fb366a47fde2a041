#include "StatusCommand.h"

#include "StatusPage.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void StatusCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto status =
        Async::Make<Command>("status", Resources::GetString("PageBase_AddStatusButton_Status"), "activity");
    QObject::connect(status.get(), &Command::triggered, &page, [&page] {
        TavuNet::LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<StatusPage>(page));
    });
    commands.Add(status, PageCommands::Place::More);
}

}  // namespace Tavu
