#pragma once

#include "PreplayFacet.h"

namespace Tavu {

/// The commands of the pages of shows, seasons, artists and albums.
class RichMediaFacet : public PreplayFacet {
public:
    enum class Kind {
        Video,  ///< "Play" plays the unwatched episodes
        Music
    };
    RichMediaFacet(PageBase& page, Kind kind);

    /// Does nothing while there is nothing to play, as while the page still loads.
    void Play() override;
    Async::Task<> ResumeAsync() override;
    /// Plays a season from its first episode on. Does nothing on other pages.
    Async::Task<> QueueAsync() override;

protected:
    void Update() override;
    ShareData GetShareData() const override;

private:
    using What = PlayQueueableDataSource::What;

    PlayQueueableDataSource& List() const { return *Data().PlayQueue(); }

    const Kind kind_;
    std::shared_ptr<Command> play_;
    std::shared_ptr<Command> shuffle_;
    std::shared_ptr<Command> playQueue_;
};

}  // namespace Tavu
