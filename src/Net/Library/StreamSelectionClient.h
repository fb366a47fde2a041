#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuMedia.h>

namespace TavuNet {

/// Tells the server which languages and subtitles the user wants with a film. The server uses the selection for every
/// later playback, on any device. The `TavuMedia` object is not changed. Any thread with an event loop.
class StreamSelectionClient {
public:
    /// The choice is made among the streams of the first part of `media`; with null, nothing can be selected.
    explicit StreamSelectionClient(std::shared_ptr<TavuMedia> media);

    struct StreamIds {
        std::optional<int> video;
        std::optional<int> audio;
        std::optional<int> subtitle;
    };

    /// None keeps the selected stream of a type, `TavuStream::NoStreamId` turns the type off. The same streams are
    /// selected in all other files of the item. Returns false without a request when the files are too different for
    /// that.
    Async::Task<bool> SelectStreamsAsync(const StreamIds& ids, std::stop_token token = {}) const;

    /// The streams that would be played now. All three are set; `TavuStream::NoStreamId` stands for no stream.
    StreamIds GetSelectedStreamIds() const;

private:
    std::shared_ptr<TavuMedia> media_;
    std::shared_ptr<TavuItem> item_;  ///< keeps the item of `media_` alive
};

}  // namespace TavuNet
