#include "PageFrame.h"

#include "NavigationHelper.h"

#include <App/Pages/PageDataSource.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

using TavuNet::LogExceptionIfThrown;
using TavuNet::SavedAny;
using TavuNet::SavedDictionary;

namespace Tavu {

namespace {

constexpr auto NavigationKey = "Navigation";

QString GetPageKey(int depth) { return QStringLiteral("Page-%1").arg(depth); }

LayoutAwareState DetermineLayoutState(QSizeF window) {
    constexpr int thinWidth = 600;
    if (window.isEmpty()) return LayoutAwareState::None;
    if (window.width() < thinWidth) return LayoutAwareState::Thin;
    return window.width() < window.height() ? LayoutAwareState::FullScreenPortrait
                                            : LayoutAwareState::FullScreenLandscape;
}

}  // namespace

/// A page that throws here can be left.
bool PageFrame::CanLeave(NavigationMode mode) const {
    if (isNavigating_ || isClosed_) return false;
    bool canLeave = true;
    if (current_ >= 0) LogExceptionIfThrown([&] { canLeave = Current()->OnNavigatingFrom(mode); });
    return canLeave;
}

std::shared_ptr<PageBase> PageFrame::MakePage(const PageType& type, const std::function<bool(PageBase&)>& prepare) {
    try {
        auto page = type.make();
        page->frame_ = this;
        page->type_ = &type;
        if (prepare(*page)) return page;
        Trace().Info("{0} does not come back", type.name);
    } catch (...) {
        const auto failure = std::current_exception();
        Trace().Failed(failure, "making {0}", type.name);
    }
    return nullptr;
}

bool PageFrame::Navigate(const PageType& type, const QString& parameterKey) {
    if (!CanLeave(NavigationMode::New)) return false;
    const auto page = MakePage(type, [&](PageBase& made) {
        made.CreateState(parameterKey);
        return true;
    });
    if (!page) return false;
    Move(NavigationMode::New, [&] {
        Drop(current_ + 1, int(pages_.size()));
        pages_.push_back(page);
        ++current_;
    });
    return true;
}

bool PageFrame::GoTo(int index, NavigationMode mode) {
    if (index < 0 || index >= int(pages_.size()) || !CanLeave(mode)) return false;
    Move(mode, [&] { current_ = index; });
    return true;
}

bool PageFrame::GoBackForGood() {
    if (!CanGoBack() || !CanLeave(NavigationMode::Back)) return false;
    Move(NavigationMode::Back, [&] { Drop(current_, int(pages_.size())); });
    return true;
}

void PageFrame::Forget(const TavuNet::TavuItem& item) {
    const auto isAbout = [&](const std::shared_ptr<PageBase>& page) {
        const auto* data = qobject_cast<PageDataSource*>(page->UntypedDataSource());
        return data && data->IsAbout(item);
    };
    const auto ahead = std::find_if(pages_.begin() + current_ + 1, pages_.end(), isAbout);
    Drop(int(ahead - pages_.begin()), int(pages_.size()));
    for (int i = current_ - 1; i >= 0; --i)
        if (isAbout(pages_[std::size_t(i)])) Drop(i, i + 1);
    emit navigated();
    if (CurrentPage() && isAbout(Current())) GoBackForGood();
}

bool PageFrame::PopToRoot() {
    if (!CanGoBack() || !CanLeave(NavigationMode::Back)) return false;
    Move(NavigationMode::Back, [&] { Drop(1, int(pages_.size())); });
    return true;
}

PageBase* PageFrame::PageBefore(const PageBase& page) const {
    const auto found = std::ranges::find(pages_, &page, [](const auto& other) { return other.get(); });
    return found == pages_.begin() || found == pages_.end() ? nullptr : std::prev(found)->get();
}

QStringList PageFrame::PageNames() const {
    QStringList names;
    for (int i = 0; i <= current_; ++i) names << pages_[std::size_t(i)]->Type().name;
    return names;
}

void PageFrame::Move(NavigationMode mode, const std::function<void()>& change) {
    isNavigating_ = true;
    if (current_ >= 0) Current()->Leave(mode);
    change();
    if (role_ == Role::Content) PageNavigation::SetCurrentPage(CurrentPage(), PageNames());
    Current()->Arrive(mode);
    isNavigating_ = false;
    emit navigated();
}

void PageFrame::Drop(int first, int last) {
    for (int i = first; i < last; ++i) LogExceptionIfThrown([&] { pages_[std::size_t(i)]->OnDropped(); });
    pages_.erase(pages_.begin() + first, pages_.begin() + last);
    if (current_ >= last) current_ -= last - first;
    else if (current_ >= first) current_ = first - 1;
}

void PageFrame::ClearHistory() {
    Drop(current_ + 1, int(pages_.size()));
    Drop(0, BackStackDepth());
    emit navigated();
}

void PageFrame::BeginAnew() {
    PageBase* before = CurrentPage();
    if (!before) return;
    before->GoHome();
    // If the home page is the current one already, it is entered anew, so that nothing goes on that the previous user
    // began.
    if (CurrentPage() == before) GoTo(current_, NavigationMode::Back);
    ClearHistory();
}

void PageFrame::Close() {
    if (std::exchange(isClosed_, true)) return;
    for (const auto& page : pages_) LogExceptionIfThrown([&] { page->OnDropped(); });
}

/// "Navigation" names the pages, the current one first by its number: "1 MainPage MoviePage". The rest is what each of
/// them keeps.
SavedDictionary PageFrame::SaveState() const {
    QStringList navigation(QString::number(current_));
    SavedDictionary state;
    for (const auto& page : pages_) {
        SavedDictionary pageState;
        LogExceptionIfThrown([&] { pageState = page->SaveState(); });
        state.emplaceBack(GetPageKey(int(state.size())), SavedAny(std::move(pageState)));
        navigation << page->Type().name;
    }
    state.emplaceBack(NavigationKey, SavedAny(navigation.join(' ')));
    return state;
}

void PageFrame::RestoreState(const SavedDictionary& state) {
    const auto* navigation = Find<QString>(state, NavigationKey);
    if (!navigation || isClosed_) return;
    QStringList names = navigation->split(' ');
    const int savedCurrent = names.takeFirst().toInt();
    Pages pages;
    int current = -1;
    for (int depth = 0; depth < names.size(); ++depth) {
        const PageType* type = NavigationHelper::ToPageType(names[depth]);
        const auto* pageState = Find<SavedDictionary>(state, GetPageKey(depth));
        if (!type || !pageState) continue;
        const auto page = MakePage(*type, [&](PageBase& made) { return made.RestoreState(*pageState); });
        if (!page) continue;
        pages.push_back(page);
        if (depth <= savedCurrent) current = int(pages.size()) - 1;
    }
    if (current < 0 || !CanLeave(NavigationMode::New)) return;
    Move(NavigationMode::Back, [&] {
        Drop(0, int(pages_.size()));
        pages_ = std::move(pages);
        current_ = current;
        for (int i = 0; i < current_; ++i) LogExceptionIfThrown([&] { pages_[std::size_t(i)]->OnRestoredBehind(); });
    });
}

void PageFrame::SetWindowSize(QSizeF size) {
    windowSize_ = size;
    layoutState_ = DetermineLayoutState(size);
}

}  // namespace Tavu
