#pragma once

#include <App/Views/Video/Playback/VideoPlayer.h>
#include <Async/Object.h>

/// A player that plays nothing. The test triggers its events, and sees its commands.
class ScriptedPlayer : public Tavu::VideoPlayer, public Async::Object {
public:
    using State_ = Tavu::PlayerState;
    using Time = std::chrono::milliseconds;

    // Events, which the test triggers.

    /// The present file opens with this duration, and shows its first picture.
    void Begin(Time duration) {
        duration_ = duration;
        emit opened();
        SetState(State_::Paused);
        emit started();
    }
    void PlayTo(Time position) {
        position_ = position;
        emit positionChanged();
    }
    void SetState(State_ state) {
        if (std::exchange(state_, state) != state) emit stateChanged();
    }
    void End() {
        PlayTo(duration_);
        SetState(State_::Stopped);
        emit ended();
    }
    void Fail(Tavu::PlayerError::Cause cause) {
        SetState(State_::Closed);
        emit failed({cause});
    }

    // Commands that the player was given.

    std::vector<Source> sources;
    const Source& Last() const { return sources.back(); }

    void Open(Source source) override {
        position_ = source.startPosition;
        duration_ = {};
        sources.push_back(std::move(source));
        SetState(State_::Opening);
    }
    void Play() override {
        if (HasBegun()) SetState(State_::Playing);
    }
    void Pause() override {
        if (HasBegun()) SetState(State_::Paused);
    }
    void Stop() override { SetState(State_::Stopped); }
    int seeks = 0;
    Async::Task<bool> SeekAsync(Time position) override {
        ++seeks;
        PlayTo(position);
        emit seekCompleted();
        co_return true;
    }

    State_ State() const override { return state_; }
    Time Position() const override { return position_; }
    Time Duration() const override { return duration_; }
    bool CanSeek() const override { return true; }
    /// While the player waits, data arrive slowly, or not at all.
    double BufferingProgress() const override { return isCutOff ? buffered_ : buffered_ += 0.0001; }
    bool isCutOff = false;
    double Volume() const override { return volume_; }
    void SetVolume(double volume) override {
        volume_ = volume;
        emit volumeChanged();
    }
    bool IsMuted() const override { return isMuted_; }
    void SetMuted(bool isMuted) override {
        isMuted_ = isMuted;
        emit mutedChanged();
    }
    int SelectedAudioTrack() const override { return track_; }
    void SelectAudioTrack(int index) override { track_ = index; }
    void SelectSubtitles(std::optional<int> streamIndex) override { subtitles = streamIndex; }
    std::optional<int> subtitles;  ///< selected after the file was opened
    void ShowSubtitles(const QString& file) override { subtitleFile = file; }
    QString subtitleFile;

private:
    bool HasBegun() const { return state_ != State_::Closed && state_ != State_::Opening; }

    State_ state_ = State_::Closed;
    Time position_{}, duration_{};
    double volume_ = 1;
    bool isMuted_ = false;
    int track_ = -1;
    mutable double buffered_ = 0.5;
};
