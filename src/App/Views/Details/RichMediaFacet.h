#pragma once

#include "PreplayFacet.h"
#include "RichMediaPageDataSource.h"

namespace Tavu {

/// The commands of the pages of shows, seasons, artists and albums.
class RichMediaFacet : public PreplayFacet {
public:
    enum class Kind {
        Video,  ///< "Play" means what is left
        Music
    };
    RichMediaFacet(PageBase& page, Kind kind);

    void Play() { List().Play(kind_ == Kind::Video ? What::Unwatched : What::Everything); }
    Async::Task<> ResumeAsync() override;

protected:
    void Update() override;
    WatchedStatusDataSource* WatchedStatus() const override {
        return kind_ == Kind::Video ? &Rich().WatchedStatus() : nullptr;
    }
    ShareData GetShareData() const override;

private:
    using What = PlayQueueableDataSource::What;

    RichMediaPageDataSource& Rich() const { return static_cast<RichMediaPageDataSource&>(Data()); }
    PlayQueueableDataSource& List() const { return *Rich().PlayQueue(); }

    const Kind kind_;
    std::shared_ptr<Command> play_;
    std::shared_ptr<Command> shuffle_;
    std::shared_ptr<Command> playQueue_;
};

}  // namespace Tavu
