#include "SectionItems.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>

#include <QScopedValueRollback>

namespace Tavu {

namespace {

/// More are out of sight by the time that they could be loaded.
constexpr std::size_t mostWanted = 6;

/// Every item has a place from the start, whatever length a server claims.
constexpr int mostItems = 1'000'000;

double ProgressOf(const TavuNet::TavuItem& item) {
    const auto duration = item.Duration();
    return duration.count() ? double(item.ViewOffset().count()) / double(duration.count()) : 0;
}

}  // namespace

void SectionItems::Load() { Want(wanted_.empty() ? 0 : wanted_.back()); }

int SectionItems::rowCount(const QModelIndex& parent) const { return parent.isValid() ? 0 : int(items_.size()); }

QVariant SectionItems::data(const QModelIndex& index, int role) const {
    const auto& item = items_.at(std::size_t(index.row()));
    if (!item) {
        // Asking does not change the list; what arrives does, in a later event.
        const_cast<SectionItems*>(this)->Want(index.row() / WindowSize);
        return {};
    }
    switch (role) {
        case Title: return item->GetTitle();
        case Subtitle: return item->Get("year");
        case Picture: return ToTranscodedImageSource(*item).Key();
        case Progress: return ProgressOf(*item);
        case IsFresh: return item->ViewCount() == 0 && item->ViewOffset().count() == 0;
        default: return {};
    }
}

QHash<int, QByteArray> SectionItems::roleNames() const {
    return {
        {Title, "title"}, {Subtitle, "subtitle"}, {Picture, "picture"}, {Progress, "progress"}, {IsFresh, "isFresh"}};
}

void SectionItems::Want(int window) {
    std::erase(wanted_, window);
    wanted_.push_back(window);
    if (wanted_.size() > mostWanted) wanted_.erase(wanted_.begin());
    if (!isLoading_) TavuNet::LogExceptionIfFaulted(LoadWantedAsync(Token()));
}

Async::Task<> SectionItems::LoadWantedAsync(std::stop_token token) {
    const QScopedValueRollback loading(isLoading_, true);
    while (!wanted_.empty()) {
        const int window = wanted_.back();
        try {
            co_await LoadWindowAsync(window, token);
        } catch (const TavuNet::TavuException& failure) {
            if (TavuNet::IsOperationCanceledException(std::current_exception())) throw;
            SetError(failure.what());
            co_return;  // what is wanted stays so until the next try
        }
        std::erase(wanted_, window);
    }
}

Async::Task<> SectionItems::LoadWindowAsync(int window, std::stop_token token) {
    const auto container = co_await client_->GetContainerAsync(path_, window * WindowSize, WindowSize, token);
    SetError({});
    Show(window, *container);
}

void SectionItems::Show(int window, const TavuNet::TavuContainer& container) {
    const auto& children = container.Children();
    const int total = std::min(std::max(container.Get<int>("totalSize"), int(children.size())), mostItems);
    if (total != int(items_.size())) {
        beginResetModel();
        items_.assign(std::size_t(total), nullptr);
        endResetModel();
    }
    const int first = window * WindowSize;
    const int count = std::min(int(children.size()), total - first);
    if (count <= 0) return;
    std::copy_n(children.begin(), count, items_.begin() + first);
    emit dataChanged(index(first), index(first + count - 1));
}

void SectionItems::SetError(const QString& error) {
    if (std::exchange(error_, error) != error) emit errorChanged();
}

}  // namespace Tavu
