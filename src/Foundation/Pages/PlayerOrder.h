#pragma once

#include <Net/Timelines/RepeatType.h>

#include <QString>

#include <chrono>
#include <optional>
#include <variant>

namespace Tavu {

enum class ShuffleType { Toggle = -1, Off = 0, On = 1 };

/// A command for whatever plays, given by a key, a button, a game pad, the desktop or another device.
///
///     LogExceptionIfFaulted(player->ObeyAsync(PlayerOrder::SeekTo{90s}));
namespace PlayerOrder {

struct Play {
    QString origin = {};  ///< for the usage metrics
};
struct Pause {};
struct TogglePlayPause {};
struct Stop {};
struct SkipNext {};
struct SkipPrevious {};
/// Skips to the entry of the play queue with this key.
struct SkipTo {
    QString key;
};
struct StepForward {};
struct StepBack {};
struct FastForward {};
struct Rewind {};
struct SeekTo {
    std::chrono::milliseconds position;
    /// What the position counts from. A film may consist of several parts (files), and controllers are told the
    /// position in the part that plays.
    enum class Origin { Item, Part } origin = Origin::Item;
};
/// `level` is from 0 to 1.
struct SetVolume {
    double level;
    static constexpr double Audible = 0.5;  ///< for whoever unmutes a player whose volume is 0
};
struct SetShuffle {
    ShuffleType shuffle;
};
struct SetRepeat {
    TavuNet::RepeatType repeat;
};
/// A stream that is none stays as it is.
struct SetStreams {
    std::optional<int> video, audio, subtitle;
};

using Any = std::variant<Play, Pause, TogglePlayPause, Stop, SkipNext, SkipPrevious, SkipTo, StepForward, StepBack,
                         FastForward, Rewind, SeekTo, SetVolume, SetShuffle, SetRepeat, SetStreams>;

/// A set of types of orders: `Kinds::Of<PlayerOrder::Play, PlayerOrder::Pause>()`.
class Kinds {
public:
    constexpr Kinds() = default;
    template <class... Orders>
    static constexpr Kinds Of() {
        return Kinds((0u | ... | BitOf<Orders>(static_cast<Any*>(nullptr))));
    }
    static constexpr Kinds All() { return Kinds(~0u); }

    bool Has(const Any& order) const { return bits_ >> order.index() & 1; }
    constexpr Kinds operator|(Kinds others) const { return Kinds(bits_ | others.bits_); }
    constexpr Kinds Without(Kinds others) const { return Kinds(bits_ & ~others.bits_); }

private:
    explicit constexpr Kinds(unsigned bits) : bits_(bits) {}

    template <class Order, class... Alternatives>
    static constexpr unsigned BitOf(std::variant<Alternatives...>*) {
        unsigned bit = 1, found = 0;
        ((found |= std::is_same_v<Order, Alternatives> ? bit : 0, bit <<= 1), ...);
        return found;
    }

    unsigned bits_ = 0;  ///< one bit for each type in `Any`, in their order
};

}  // namespace PlayerOrder

}  // namespace Tavu
