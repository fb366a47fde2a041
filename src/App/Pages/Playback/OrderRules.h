#pragma once

#include <Foundation/Pages/PlayerOrder.h>
#include <Net/Model/ItemTypes.h>

namespace Tavu {

/// Which orders a page carries out itself. All others are for the music player.
struct OrderRules {
    using Kinds = PlayerOrder::Kinds;

    Kinds own = {};
    /// What the page plays. Without this, only an order that names no kind of media is for the page.
    std::optional<TavuNet::MediaType> type = {};
    /// Orders of the page's own that never go to the music player. The others do, too, when they are for all players.
    Kinds notForMusic = {};
    /// Orders of the page's own for another kind of media are ignored, instead of going to the music player.
    bool ignoresOtherTypes = false;

    enum class Taker { Page, Music, Both, Nobody };
    Taker Find(const PlayerOrder::Any& order, std::optional<TavuNet::MediaType> meant) const {
        if (!own.Has(order)) return Taker::Music;
        const bool isForPage = !meant || (type && Includes(meant, *type));
        if (!isForPage) return ignoresOtherTypes ? Taker::Nobody : Taker::Music;
        return meant == TavuNet::MediaType::All && !notForMusic.Has(order) ? Taker::Both : Taker::Page;
    }
};

/// The rules of all pages that carry out orders themselves.
namespace PageOrders {

using namespace PlayerOrder;
using TavuNet::MediaType;

inline constexpr Kinds playlist = Kinds::Of<SkipTo, SetShuffle, SetRepeat>();
inline constexpr Kinds skips = Kinds::Of<SkipNext, SkipPrevious, StepForward, StepBack>();

inline constexpr OrderRules details{.own = Kinds::Of<TogglePlayPause>()};
inline constexpr OrderRules detailsWithSiblings{.own = details.own | skips};

inline constexpr OrderRules video{
    .own = Kinds::All().Without(playlist), .type = MediaType::Video, .ignoresOtherTypes = true};
inline constexpr OrderRules videoElsewhere{
    .own = video.own.Without(Kinds::Of<SetStreams>()), .type = MediaType::Video, .notForMusic = Kinds::All()};

// A photo gallery also takes `ofClip` while a video is selected, `ofOpenClip` while that is open, and
// `ofPhotosElsewhere` while another player shows the photos.

inline constexpr Kinds ofClip = Kinds::Of<SeekTo>();
inline constexpr Kinds ofOpenClip = Kinds::Of<SetVolume, SetStreams>();
inline constexpr Kinds ofPhotosElsewhere = Kinds::Of<SetShuffle, SetRepeat>();
inline constexpr OrderRules photos{.own = Kinds::All().Without(ofClip | ofOpenClip | ofPhotosElsewhere),
                                   .type = MediaType::Photo,
                                   .notForMusic = ofClip | ofPhotosElsewhere | Kinds::Of<SetStreams>()};

}  // namespace PageOrders

}  // namespace Tavu
