#pragma once

#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Pages/ShownPage.h>
#include <Net/Timelines/RepeatType.h>
#include <Platform/Process/Format.h>

/// Pretends to play whatever its timelines say, and keeps the commands that it gets: "seekTo 1500 Video".
class PlayingPage : public Tavu::ShownPage, public Tavu::IRemoteControlTarget, public Tavu::ITimelineDataGenerator {
public:
    PlayingPage() { Tavu::PageNavigation::SetCurrentPage(this, {}); }
    ~PlayingPage() override {
        if (Tavu::PageNavigation::Current() == this) Tavu::PageNavigation::SetCurrentPage(nullptr, {});
    }

    TavuNet::TimelineDataContainer timelines;
    std::optional<Time> positionInFile;  ///< for controllers, when the film has several files
    QStringList commands;
    std::exception_ptr failure;             ///< what comes of a command
    std::optional<Async::Task<>> obstacle;  ///< a command takes until this is over
    std::function<void()> onCommand = [] {};

    /// It begins to play a video; null stops it.
    void Play(const std::shared_ptr<TavuNet::TavuItem>& item) {
        timelines.video = TavuNet::TimelineData::FromItem(item);
        timelines.video->type = TavuNet::MediaType::Video;
        timelines.video->position = Time();
        timelines.video->playState = item ? TavuNet::TimelineState::Playing : TavuNet::TimelineState::Stopped;
        timelines.location = item ? TavuNet::PlayerLocation::FullScreenVideo : TavuNet::PlayerLocation::Navigation;
    }

    TavuNet::TimelineDataContainer GetTimelineData(Tavu::TimelineDataTargets targets) override {
        auto told = timelines;
        if (positionInFile && targets.testFlag(Tavu::TimelineDataTarget::Controller))
            told.video->position = positionInFile;
        return told;
    }

    Async::Task<> PlayQueueAsync(Container, Item current, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override {
        return Do("playQueue", current->GetTitle(), mediaIndex.value_or(-1), offset->count());
    }
    Async::Task<> PlayVideoAsync(Container, Item item, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override {
        return Do("playVideo", item->GetTitle(), mediaIndex.value_or(-1), offset->count());
    }
    Async::Task<> PlayMusicAsync(Container, Item current, std::optional<Time> offset) override {
        return Do("playMusic", current->GetTitle(), offset->count());
    }
    Async::Task<> DisplayPhotosAsync(Container, Item current) override {
        return Do("displayPhotos", current->GetTitle());
    }
    Async::Task<> ShowDetailsAsync(Item item) override { return Do("showDetails", item->GetTitle()); }

    Async::Task<> PlayAsync(Type type, QString origin) override { return Do("play", origin, *type); }
    Async::Task<> PauseAsync(Type type) override { return Do("pause", *type); }
    Async::Task<> TogglePlayPauseAsync() override { return Do("togglePlayPause"); }
    Async::Task<> StopAsync(Type type) override { return Do("stop", *type); }
    Async::Task<> SkipNextAsync(Type type) override { return Do("skipNext", *type); }
    Async::Task<> SkipPreviousAsync(Type type) override { return Do("skipPrevious", *type); }
    Async::Task<> SkipToAsync(QString key, Type type) override { return Do("skipTo", key, *type); }
    Async::Task<> StepForwardAsync(Type type) override { return Do("stepForward", *type); }
    Async::Task<> StepBackAsync(Type type) override { return Do("stepBack", *type); }
    Async::Task<> FastForwardAsync() override { return Do("fastForward"); }
    Async::Task<> RewindAsync() override { return Do("rewind"); }
    Async::Task<> SeekToAsync(Time offset, Type type) override { return Do("seekTo", offset.count(), *type); }
    Async::Task<> SetVolumeAsync(double level, Type type) override { return Do("setVolume", level, *type); }
    Async::Task<> SetShuffleAsync(Tavu::ShuffleType shuffle, Type type) override {
        return Do("setShuffle", shuffle, *type);
    }
    Async::Task<> SetRepeatAsync(TavuNet::RepeatType repeat, Type type) override {
        return Do("setRepeat", repeat, *type);
    }
    Async::Task<> SetStreamIdsAsync(std::optional<int> videoStreamId, std::optional<int> audioStreamId,
                                    std::optional<int> subtitleStreamId, Type type) override {
        return Do("setStreamIds", videoStreamId.value_or(-1), audioStreamId.value_or(-1), subtitleStreamId.value_or(-1),
                  *type);
    }

    Async::Task<> BackAsync() override { return Do("back"); }
    Async::Task<> HomeAsync() override { return Do("home"); }
    Async::Task<> MusicAsync() override { return Do("music"); }
    Async::Task<> ChannelUpAsync() override { return Do("channelUp"); }
    Async::Task<> ChannelDownAsync() override { return Do("channelDown"); }

private:
    template <class... Arguments>
    Async::Task<> Do(const char* name, const Arguments&... arguments) {
        QStringList words{name};
        const auto add = [&]<class Argument>(const Argument& argument) {
            if constexpr (std::is_enum_v<Argument>)
                words += QString::fromStdString(std::string(TavuNet::EnumName(argument)));
            else words += QString::fromStdString(fmt::format("{}", argument));
        };
        (add(arguments), ...);
        return DoAsync(words.join(' '));
    }
    Async::Task<> DoAsync(QString command) {
        commands += command;
        onCommand();
        if (obstacle) co_await *obstacle;
        if (failure) std::rethrow_exception(failure);
    }
};
