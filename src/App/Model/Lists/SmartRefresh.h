#pragma once

#include <App/Binding/ObservableCollection.h>

#include <QHash>
#include <QSet>

#include <optional>

/// Updates the rows of a list to a newer answer of a server. A row whose element is still there keeps its object, so
/// that views keep its tile, the focus and the scroll position. Signals each change once, and nothing that has not
/// changed.
namespace Tavu {

/// How to match the rows of a list with the elements of a source, and to make and update them:
///
///     SmartRefresh(*players, found, Merge{
///         .key = [](const FoundPlayer& player) { return player.id; },
///         .rowKey = [](const PlayerRow& row) { return row.Id(); },
///         .make = [](const FoundPlayer& player) { return Async::Make<PlayerRow>(player); },
///         .update = [](PlayerRow& row, const FoundPlayer& player) { row.SetPlayer(player); },
///     });
///
/// An element and a row with equal keys are the same thing; keys need `qHash`. `update` lets a row that stays take over
/// the fresh element, before its properties are announced.
template <class Key, class RowKey, class Make, class Update>
struct Merge {
    Key key;
    RowKey rowKey;
    Make make;
    Update update;
};

namespace Detail {

constexpr int isNew = -1;

/// `rows` has the present row of each element, in the new order. Returns which elements can stay while the others move:
/// as many as possible, and always the one at `center`, an index in the new order.
std::vector<bool> FindSettled(const std::vector<int>& rows, std::optional<std::size_t> center);

template <class T, class Base, class Source, class How, class IsMember, class Key>
void Refresh(ObservableCollection<T, Base>& rows, const Source& source, const How& how, const IsMember& isMember,
             const std::optional<Key>& center) {
    using Pointer = std::shared_ptr<T>;

    // Row numbers, counted from 1. Rows with equal keys are matched with equal elements in the same order.
    QHash<Key, int> firstWithKey;
    std::vector<int> nextWithKey(std::size_t(rows.Count()));
    bool areAllMembers = true;
    for (int row = rows.Count(); row > 0; --row) {
        const T& object = *rows[row - 1];
        if (isMember(object)) nextWithKey[std::size_t(row - 1)] = std::exchange(firstWithKey[how.rowKey(object)], row);
        else areAllMembers = false;
    }

    std::vector<Pointer> wanted;
    std::vector<int> origins;
    std::optional<std::size_t> centerPlace;
    QSet<const T*> kept;
    for (const auto& element : source) {
        const Key key = how.key(element);
        if (key == center) centerPlace = wanted.size();
        const auto found = firstWithKey.find(key);
        if (found == firstWithKey.end() || !*found) {
            wanted.push_back(how.make(element));
            origins.push_back(isNew);
            continue;
        }
        const int row = std::exchange(*found, nextWithKey[std::size_t(*found - 1)]) - 1;
        wanted.push_back(rows[row]);
        origins.push_back(row);
        kept.insert(rows[row].get());
        how.update(*rows[row], element);
        rows[row]->OnPropertiesChanged();
    }

    rows.RemoveAll([&](const T& row) { return isMember(row) && !kept.contains(&row); });
    if (!areAllMembers) {
        std::erase_if(wanted, [&](const Pointer& row) { return kept.contains(row.get()); });
        return rows.Append(std::move(wanted));
    }

    const auto isSettled = FindSettled(origins, centerPlace);
    int place = 0;  // behind the row that was arranged last
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        if (origins[i] == isNew) {
            std::vector<Pointer> run{wanted[i]};
            while (i + 1 < wanted.size() && origins[i + 1] == isNew) run.push_back(wanted[++i]);
            const int length = int(run.size());
            rows.Insert(place, std::move(run));
            place += length;
        } else if (isSettled[i]) {
            while (rows[place] != wanted[i]) ++place;  // past those that have yet to move
            ++place;
        } else {
            const int from = int(std::ranges::find(rows, wanted[i]) - rows.begin());
            if (from >= place) ++place;
            rows.Move(from, place - 1);
        }
    }
}

template <class How, class Source>
using KeyOf = std::decay_t<decltype(std::declval<How>().key(*std::begin(std::declval<const Source&>())))>;

}  // namespace Detail

/// Makes the rows match the source, in its order.
template <class T, class Base, class Source, class How>
void SmartRefresh(ObservableCollection<T, Base>& rows, const Source& source, const How& how) {
    Detail::Refresh(rows, source, how, [](const T&) { return true; }, std::optional<Detail::KeyOf<How, Source>>());
}

/// For a source that knows only the rows for which `isMember` holds. When there are others, nothing moves, and new rows
/// are appended.
template <class T, class Base, class Source, class How, class IsMember>
void SmartRefreshPartial(ObservableCollection<T, Base>& rows, const Source& source, const How& how,
                         const IsMember& isMember) {
    Detail::Refresh(rows, source, how, isMember, std::optional<Detail::KeyOf<How, Source>>());
}

/// `SmartRefresh` around the row with the key `center`, which never moves itself: the one that plays.
template <class T, class Base, class Source, class How>
void SmarterRefreshPartial(ObservableCollection<T, Base>& rows, const Source& source, const How& how,
                           const std::optional<Detail::KeyOf<How, Source>>& center) {
    Detail::Refresh(rows, source, how, [](const T&) { return true; }, center);
}

}  // namespace Tavu
