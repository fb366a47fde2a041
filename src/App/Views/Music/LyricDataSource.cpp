#include "LyricDataSource.h"

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <ranges>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log lyricLog{"MusicPlayerItemDataSource"};

std::optional<std::chrono::milliseconds> GetTime(const TavuLyricLine& line, std::string_view name) {
    const auto value = line.Get<std::optional<int>>(name);
    return value ? std::optional(std::chrono::milliseconds(*value)) : std::nullopt;
}

}  // namespace

std::vector<std::shared_ptr<LyricDataSource>> LyricDataSource::Of(const std::shared_ptr<TavuItem>& track) {
    std::vector<std::shared_ptr<LyricDataSource>> lyrics;
    if (!track || track->Media().empty() || track->Media().front()->Parts().empty()) return lyrics;
    for (const auto& stream : track->Media().front()->Parts().front()->Streams())
        if (stream->Type() == TavuStreamType::Lyric) lyrics.push_back(Async::Make<LyricDataSource>(track, stream));
    return lyrics;
}

void LyricDataSource::Retrieve() {
    if (isFetching_ || !lines_.isEmpty()) return;
    LogExceptionIfFaulted(RetrieveAsync());
}

Async::Task<> LyricDataSource::RetrieveAsync() {
    SetProperty(isFetching_, true, &LyricDataSource::isFetchingChanged);
    try {
        if (const auto lyrics = co_await GetContentAsync()) SetContent(*lyrics);
    } catch (const std::exception&) {
        lyricLog.Failed("fetching lyric");
    }
    isFetched_ = true;
    SetProperty(isFetching_, false, &LyricDataSource::isFetchingChanged);
}

/// Asks for XML, since the server has lyrics in several formats. Null when it sends another one.
Async::Task<std::shared_ptr<TavuItem>> LyricDataSource::GetContentAsync() {
    const auto client = TavuClient::FromItem(*track_);
    const QString key = stream_->Get("key");
    if (!client || key.isEmpty()) co_return nullptr;
    const auto container =
        co_await client->GetContainerAsync(key + (key.contains('?') ? "&format=xml" : "?format=xml"), Token());
    co_return container->Children().empty() ? nullptr : container->Children().front();
}

void LyricDataSource::SetContent(const TavuItem& lyrics) {
    Invariant::Assert(lyrics.GetBoolean("timed") == IsTimed());
    for (const TavuLyricLine& line : lyrics.LyricLines()) {
        QString text;
        for (const TavuLyricSpan& span : line.spans) text += span.Get("text");
        lines_ << text;
        times_.push_back(IsTimed() ? Times{GetTime(line, "startOffset"), GetTime(line, "endOffset")} : Times());
    }
    emit linesChanged();
    SetPosition(position_);  // a paused song announces no other position
}

void LyricDataSource::SetPosition(Time position) {
    position_ = position;
    const auto hasBegun = [position](const Times& line) { return line.IsSelectable() && position >= *line.start; };
    const auto isSung = [&](const Times& line) { return hasBegun(line) && (!line.end || position < *line.end); };
    const auto line = std::ranges::find_if(times_, isSung);
    SetProperty(activeLine_, line == times_.end() ? -1 : int(line - times_.begin()),
                &LyricDataSource::activeLineChanged);
    const auto reached = std::ranges::find_if(times_ | std::views::reverse, hasBegun);
    SetProperty(reachedLine_, int(reached.base() - times_.begin()) - 1, &LyricDataSource::activeLineChanged);
}

std::optional<LyricDataSource::Time> LyricDataSource::GetStart(int line) const {
    const auto index = std::size_t(line);
    return index < times_.size() && times_[index].IsSelectable() ? times_[index].start : std::nullopt;
}

}  // namespace Tavu
