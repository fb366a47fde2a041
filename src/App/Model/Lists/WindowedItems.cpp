#include "WindowedItems.h"

#include "Listing.h"

#include <Async/Completion.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

#include <ranges>

namespace Tavu {

namespace {

// Every row takes memory, so a server could use up all of it by sending a huge total.
constexpr int mostRows = 2'000'000;

}  // namespace

WindowedItems::WindowedItems(TavuNet::TavuClient::Pointer client, QString address, Factory factory)
    : client_(std::move(client)), address_(std::move(address)), factory_(std::move(factory)) {}

void WindowedItems::Restore(int count, const std::shared_ptr<TavuNet::TavuContainer>& first) {
    isCounted_ = true;
    SetCount(std::max(count, int(first->Children().size())));
    Fill(0, first->Children());
    SetLastContainer(first);
}

Async::Task<> WindowedItems::RefreshAsync(std::stop_token token) {
    for (Place& place : rows_) place.isFetched = false;
    co_await LoadMoreItemsAsync(token);
}

void WindowedItems::SetCount(int count) {
    const int before = Count();
    if (count < before) {
        beginRemoveRows({}, count, before - 1);
        const std::vector<Place> removed(std::make_move_iterator(rows_.begin() + count),
                                         std::make_move_iterator(rows_.end()));
        rows_.resize(std::size_t(count));
        std::erase_if(placeholders_, [count](int row) { return row >= count; });
        std::erase_if(wanted_, [count](int row) { return row >= count; });
        endRemoveRows();  // views let go of the objects first
    }
    if (count > before) {
        beginInsertRows({}, before, count - 1);
        rows_.resize(std::size_t(count));
        endInsertRows();
    }
}

BindableBase* WindowedItems::ObjectAt(int row) const {
    Row& object = rows_.at(std::size_t(row)).row;
    if (!object) {
        object = factory_(nullptr);
        placeholders_.push_back(row);
    }
    return object.get();
}

bool WindowedItems::IsLoaded(int row) const {
    const Row& object = rows_.at(std::size_t(row)).row;
    return object && object->Item();
}

Async::Task<> WindowedItems::LoadRowsAsync(int first, int last, std::stop_token token) {
    ++ranges_;
    const auto end = qScopeGuard([this] { --ranges_; });
    do {
        const auto rows = std::views::iota(first, std::min(last + 1, Count()));
        const auto missing = std::ranges::find_if(rows, [this](int row) { return !IsLoaded(row); });
        if (missing == rows.end()) co_return;
        wanted_.insert(wanted_.begin(), *missing);  // after the rows that people look at
        LoadWanted();
        co_await Async::Emitted(this, &FetchedList::cameToRest, token);
    } while (!HasGivenUp());
}

QVariant WindowedItems::data(const QModelIndex& index, int role) const {
    // This does not change the list yet: items that are fetched now are shown in a later event.
    if (index.isValid()) const_cast<WindowedItems*>(this)->Want(index.row());
    return FetchedList::data(index, role);
}

void WindowedItems::WantMore() {
    if (Count()) wanted_.push_back(std::clamp(endOfView - 1, 0, Count() - 1));
    LoadWanted();
}

void WindowedItems::RemoveItem(int row) {
    ++changes_;
    const auto follow = [row](std::vector<int>& places) {
        std::erase(places, row);
        for (int& place : places) place -= place > row;
    };
    follow(wanted_);
    follow(placeholders_);
    beginRemoveRows({}, row, row);
    const Place removed = std::move(rows_[std::size_t(row)]);
    rows_.erase(rows_.begin() + row);
    endRemoveRows();  // views let go of the object first
}

std::optional<WindowedItems::Window> WindowedItems::FindWindow(int lastIndex, int itemsOnScreen) const {
    const int total = Count();
    const int start = std::max(0, lastIndex - 2 * itemsOnScreen);
    const int count = std::min(2 * itemsOnScreen, total - start);
    const auto isBlank = [this](int row) { return IsBlank(row); };

    const auto near = std::views::iota(start, std::max(start + count, lastIndex + 1));
    const auto firstBlank = std::ranges::find_if(near, isBlank);
    if (firstBlank == near.end()) return {};
    int first = *firstBlank;

    const int candidate = first + count - 1;
    int last = std::min(candidate, total - 1);
    while (!isBlank(last)) --last;
    if (first == start) first = std::max(0, first - itemsOnScreen);
    if (last == candidate) last += itemsOnScreen;
    last = std::min(last, total - 1);
    TavuNet::Log("WindowedItems")
        .Verbose("Loading {0} + {1} items from {2} + {3}", first, last - first + 1, lastIndex, itemsOnScreen);
    return Window{first, last - first + 1};
}

void WindowedItems::Want(int row) {
    if (!IsBlank(row)) return;
    // Forget the rows that people have scrolled past.
    std::erase(wanted_, row);
    if (int(wanted_.size()) > rowsInView) wanted_.erase(wanted_.begin());
    wanted_.push_back(row);
    if (!hasGivenUp_) LoadWanted();
}

bool WindowedItems::IsMoreWanted() {
    while (!wanted_.empty() && !IsBlank(wanted_.back())) wanted_.pop_back();
    return !isCounted_ || !wanted_.empty();
}

Async::Task<> WindowedItems::ReadPieceAsync(std::stop_token token) {
    constexpr int rowsOfRange = 200;  // a window has up to five times as many
    const int rows = ranges_ > 0 ? std::max(rowsInView, rowsOfRange) : rowsInView;
    const Window window = isCounted_ ? *FindWindow(wanted_.back(), rows) : Window{0, 60};
    const int changes = changes_;
    Async::Scope request(token);
    TavuNet::LogExceptionIfFaulted(LeaveWhenLateAsync(window, request.Token()));
    const auto listing = Async::Make<IncrementalLoadingContainer>(client_, address_, window.start);
    const auto container = co_await listing->ReadAsync(window.count, token);
    if (changes == changes_) TakeWindow(window, container);  // else rows have moved: the next window fills them
    DropPlaceholders();
}

Async::Task<> WindowedItems::LeaveWhenLateAsync(Window window, std::stop_token token) {
    const int asked = wanted_.empty() ? -1 : wanted_.back();  // it may lie behind the window: see `FindWindow`
    const auto has = [&](int first, int end) { return end > window.start && first < window.start + window.count; };
    const auto isOfUse = [&] {
        return wanted_.empty() || wanted_.back() == asked || has(wanted_.back(), wanted_.back() + 1) ||
               has(endOfView - rowsInView, endOfView);
    };
    do co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    while (isOfUse());
    GiveUpLoading();
}

void WindowedItems::TakeWindow(Window window, const std::shared_ptr<TavuNet::TavuContainer>& container) {
    const auto& items = container->Children();
    const int end = window.start + int(items.size());
    // A server that does not support windows sends everything at once, and no total.
    const auto total = container->Get<std::optional<int>>("totalSize").value_or(window.start == 0 ? end : -1);
    const bool isBehindEnd = items.empty() && total >= 0 && total <= window.start;  // the list has become shorter
    if (!isBehindEnd && (end > total || end < std::min(window.start + window.count, total) || total > mostRows)) {
        TavuNet::Log("WindowedItems")
            .Error("Asked for {0} items from {1} on, and got {2} out of {3}", window.count, window.start, items.size(),
                   total);
        hasGivenUp_ = true;
        emit windowsRefuted();
        return;
    }
    isCounted_ = true;
    SetCount(total);
    Fill(window.start, items);
    SetLastContainer(container);
    if (isBehindEnd) WantMore();
}

void WindowedItems::Fill(int start, const TavuNet::TavuContainer::Items& items) {
    for (std::size_t i = 0; i < items.size(); ++i) {
        Place& place = rows_[std::size_t(start) + i];
        if (std::exchange(place.isFetched, true)) continue;
        if (place.row) place.row->SetItem(items[i]);
        else place.row = factory_(items[i]);
    }
}

/// Deletes the placeholders that no view shows any more, so that they do not take memory.
void WindowedItems::DropPlaceholders() {
    constexpr int ownUses = 2;  // `place.row`, and the result of `KeepAlive`
    std::erase_if(placeholders_, [this](int row) {
        Place& place = rows_[std::size_t(row)];
        if (place.isFetched) return true;
        if (place.row->KeepAlive().use_count() > ownUses) return false;
        place.row.reset();
        return true;
    });
}

}  // namespace Tavu
