#include "ServersCommand.h"

#include "ServersPage.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void ServersCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto servers =
        Async::Make<Command>("servers", Resources::GetString("PageBase_AddServersButton_Servers"), "hdd-stack");
    servers->SetToolTip(Resources::GetString("PageBase_AddServersButton_Manage_Servers"));
    QObject::connect(servers.get(), &Command::triggered, &page, [&page] {
        TavuNet::LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<ServersPage>(page));
    });
    commands.Add(servers, PageCommands::Place::More);
}

}  // namespace Tavu
