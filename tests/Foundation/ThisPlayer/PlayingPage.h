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
    std::exception_ptr failure;             ///< thrown by every command
    std::optional<Async::Task<>> obstacle;  ///< every command waits for this
    std::function<void()> onCommand = [] {};

    /// Starts to play a video; null stops it.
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

    Async::Task<> PlayQueueAsync(Container, Item current, TavuNet::MediaType type, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override {
        return Do("playQueue", current->GetTitle(), type, mediaIndex.value_or(-1), offset->count());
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

    Async::Task<> ObeyAsync(Tavu::PlayerOrder::Any order, Type type) override {
        return std::visit([&](const auto& each) { return Obey(each, *type); }, order);
    }

    Async::Task<> BackAsync() override { return Do("back"); }
    Async::Task<> HomeAsync() override { return Do("home"); }
    Async::Task<> MusicAsync() override { return Do("music"); }
    Async::Task<> ChannelUpAsync() override { return Do("channelUp"); }
    Async::Task<> ChannelDownAsync() override { return Do("channelDown"); }

private:
    Async::Task<> Obey(const Tavu::PlayerOrder::Play& order, TavuNet::MediaType type) {
        return Do("play", order.origin, type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::Pause&, TavuNet::MediaType type) { return Do("pause", type); }
    Async::Task<> Obey(const Tavu::PlayerOrder::Stop&, TavuNet::MediaType type) { return Do("stop", type); }
    Async::Task<> Obey(const Tavu::PlayerOrder::SkipNext&, TavuNet::MediaType type) { return Do("skipNext", type); }
    Async::Task<> Obey(const Tavu::PlayerOrder::SkipPrevious&, TavuNet::MediaType type) {
        return Do("skipPrevious", type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::SkipTo& order, TavuNet::MediaType type) {
        return Do("skipTo", order.key, type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::StepForward&, TavuNet::MediaType type) {
        return Do("stepForward", type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::StepBack&, TavuNet::MediaType type) { return Do("stepBack", type); }
    Async::Task<> Obey(const Tavu::PlayerOrder::SeekTo& order, TavuNet::MediaType type) {
        return Do("seekTo", order.position.count(), type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::SetVolume& order, TavuNet::MediaType type) {
        return Do("setVolume", order.level, type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::SetShuffle& order, TavuNet::MediaType type) {
        return Do("setShuffle", order.shuffle, type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::SetRepeat& order, TavuNet::MediaType type) {
        return Do("setRepeat", order.repeat, type);
    }
    Async::Task<> Obey(const Tavu::PlayerOrder::SetStreams& order, TavuNet::MediaType type) {
        return Do("setStreamIds", order.video.value_or(-1), order.audio.value_or(-1), order.subtitle.value_or(-1),
                  type);
    }
    /// Controllers have no commands for all other orders.
    template <class Other>
    Async::Task<> Obey(const Other&, TavuNet::MediaType) {
        throw std::logic_error("no command of a controller");
    }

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
