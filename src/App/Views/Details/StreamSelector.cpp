#include "StreamSelector.h"

#include <App/Model/Items/Streams.h>
#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Library/StreamSelection.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void StreamSelector::Show(Item item, Media media) {
    item_ = std::move(item);
    media_ = std::move(media);
    streams_->Clear();
    if (media_) streams_->Append(GetStreamDataSources(*media_, type_));
    Refresh();
}

void StreamSelector::Refresh() {
    if (media_) MarkSelected(GetSelectedStreamId(*media_, type_));
    OnPropertiesChanged();
}

void StreamSelector::MarkSelected(int id) {
    for (const auto& stream : *streams_) stream->SetSelected(stream->Id() == id);
}

QString StreamSelector::Description() const {
    if (!item_) return {};
    if (HasWarning()) return tr("Unknown");
    const auto selected = std::ranges::find_if(*streams_, [](const auto& stream) { return stream->IsSelected(); });
    if (selected != streams_->end()) return (*selected)->FormattedTitle();
    return IsAudio() ? tr("None") : QString();
}

bool StreamSelector::CanSelect() const { return streams_->Count() > 1 && item_ && CanSetStreams(*item_, type_); }

bool StreamSelector::HasWarning() const {
    return item_ && item_->containerProperties.Find("identifier") == LibraryIdentifier && !CanSetStreams(*item_, type_);
}

void StreamSelector::Select(int row) {
    if (!media_ || row < 0 || row >= streams_->Count()) return;
    const int id = (*streams_)[row]->Id();
    MarkSelected(id);
    OnPropertiesChanged();
    LogExceptionIfFaulted(SelectAsync(id));
}

Async::Task<> StreamSelector::SelectAsync(int id) {
    const auto life = page_.KeepAlive();
    const Item item = item_;
    const Media media = media_;
    std::exception_ptr refusal;
    {
        const ProgressBarScope busy(page_.Page());
        const auto turn = co_await selection_.Obtain();
        try {
            co_await ChooseStreamAsync(item, media, type_, id);
        } catch (const std::exception&) {
            refusal = std::current_exception();
            if (IsOperationCanceledException(refusal)) throw;
            Trace().Failed(refusal, "selecting streams");
        }
    }
    if (!refusal) co_return;
    Refresh();
    if (page_.Page() && co_await page_.Page()->LeaveIfGoneAsync(refusal)) co_return;
    if (!page_.Page() || !page_.Page()->IsInPage()) co_return;
    if (IsAudio())
        co_await ShowSimpleDialogAsync(tr("Error Selecting Audio Stream"),
                                       tr("An error occurred while attempting to select the requested audio stream"));
    else
        co_await ShowSimpleDialogAsync(
            tr("Error Selecting Subtitle Stream"),
            tr("An error occurred while attempting to select the requested subtitle stream"));
}

void StreamSelector::ExplainWarning() {
    const QString text =
        IsAudio() ? tr("Audio selection is not available. This can be due to having different audio streams available "
                       "for either different resolution versions of the video, or multiple parts.")
                  : tr("Subtitle selection is not available. This can be due to having different subtitle streams "
                       "available for either different resolution versions of the video, or multiple parts.");
    LogExceptionIfFaulted(ShowSimpleDialogAsync(tr("Stream Selection Unavailable"), text));
}

}  // namespace Tavu
