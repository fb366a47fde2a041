#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuMedia.h>

namespace TavuNet {

/// Tells the server which languages and subtitles the user wants with a film. The server keeps it for every later
/// playback, on whichever device. The media themselves stay as they are. Any thread with an event loop.
class StreamSelectionClient {
public:
    /// The choice is made among the streams of the first part of `media`; null for a choice of nothing.
    explicit StreamSelectionClient(std::shared_ptr<TavuMedia> media);

    struct StreamIds {
        std::optional<int> video;
        std::optional<int> audio;
        std::optional<int> subtitle;
    };

    /// None leaves a stream as it is, `TavuStream::NoStreamId` turns it off. The same choice is made in all other files
    /// of the item. False, without asking, when they are too different for that.
    Async::Task<bool> SelectStreamsAsync(const StreamIds& ids, std::stop_token token = {}) const;

    /// What would be played now. All three are there: `TavuStream::NoStreamId` where there is nothing.
    StreamIds GetSelectedStreamIds() const;

private:
    std::shared_ptr<TavuMedia> media_;
    std::shared_ptr<TavuItem> item_;  ///< media do not keep it
};

}  // namespace TavuNet
