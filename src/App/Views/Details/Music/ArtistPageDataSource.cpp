#include "ArtistPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Net/Http/TavuClient.h>
#include <Net/TavuException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

/// The saved state of the page has no music videos, so they are loaded again.
void ArtistPageDataSource::OnResumedState() {
    RichMediaPageDataSource::OnResumedState();
    if (Container()) LogExceptionIfFaulted(LoadMoreAsync(Token()));
}

/// Loads the music videos. The page is useful without them, so a failure is only logged.
Async::Task<> ArtistPageDataSource::LoadMoreAsync(std::stop_token token) {
    const QString path = QStringLiteral("/library/metadata/%1/extras").arg(Container()->Get("key"));
    const QString address = ToPathBeside(Container()->address, path);
    try {
        const auto videos = co_await TavuClient::FromItem(*Item())->GetContainerAsync(address, token);
        SmartRefresh(*artistExtras_, videos->Children(),
                     MergeItems([](const auto& video) { return Async::Make<ExtraDataSource>(video); }));
    } catch (const TavuException& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Warning("No music videos: {0}", failure.what());
    }
}

void ArtistPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()), NavigationItem(TitleOr(Title(), tr("Artist")))});
}

}  // namespace Tavu
