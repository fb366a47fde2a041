#include "MediaFilterDataSource.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

MediaFilterDataSource::MediaFilterDataSource(std::shared_ptr<TavuItem> section, const MediaFilterState& state)
    : section_(std::move(section)),
      filterAddress_(state.filterAddress),
      title_(state.title),
      key_(state.key),
      filter_(state.filter) {
    for (const auto& value : state.cachedValues) GetOrAddValue(value.key, value.title)->SetEnabled(true);
    if (!IsBoolean()) return;
    GetOrAddValue("1", title_);
    loadState_ = LoadState::Loaded;
}

int MediaFilterDataSource::FindValue(const QString& text, int row) const {
    if (text.trimmed().isEmpty()) return -1;
    for (int i = 1; i <= values_->Count(); ++i) {
        const int next = (row + i) % values_->Count();
        if ((values_->begin() + next)->get()->Title().startsWith(text, Qt::CaseInsensitive)) return next;
    }
    return -1;
}

MediaFilterState MediaFilterDataSource::SaveState() const {
    MediaFilterState state{.filter = filter_, .filterAddress = filterAddress_, .key = key_, .title = title_};
    for (const auto& value : *values_)
        if (value->IsEnabled()) state.cachedValues.push_back({value->Key(), value->Title()});
    return state;
}

bool MediaFilterDataSource::IsEnabled() const {
    return std::ranges::any_of(*values_, [](const auto& value) { return value->IsEnabled(); });
}

void MediaFilterDataSource::Clear() {
    for (const auto& value : *values_) value->SetEnabled(false);
}

QString MediaFilterDataSource::Subtitle() const {
    if (IsBoolean()) return {};
    QStringList chosen;
    for (const auto& value : *values_)
        if (value->IsEnabled()) chosen << value->Title();
    return chosen.join(", ");
}

Async::Task<> MediaFilterDataSource::LoadValuesAsync() {
    if (loadState_ == LoadState::Loaded) co_return;
    if (!load_ || load_->IsDone()) load_ = FetchValuesAsync(fetch_.Begin());
    co_await *load_;
}

Async::Task<> MediaFilterDataSource::FetchValuesAsync(std::stop_token run) {
    SetLoadState(LoadState::Loading);
    try {
        const auto client = TavuClient::FromItem(*section_);
        const auto container = co_await client->GetContainerAsync(filterAddress_, run);
        SmartRefresh(*values_, container->Children(),
                     Merge{
                         .key = [](const auto& value) { return value->Get("key"); },
                         .rowKey = [](const Value& value) { return value.Key(); },
                         .make = [&](const auto& value) { return MakeValue(value->Get("key"), value->Get("title")); },
                         .update = [](Value&, const auto&) {},
                     });
        SetLoadState(LoadState::Loaded);
    } catch (const std::exception&) {
        SetLoadState(LoadState::Failed);
        if (IsOperationCanceledException(std::current_exception())) co_return;
        Trace().Failed("loading media filter values");
    }
}

void MediaFilterDataSource::SetLoadState(LoadState state) {
    loadState_ = state;
    OnPropertiesChanged();
}

std::shared_ptr<MediaFilterValueDataSource> MediaFilterDataSource::MakeValue(const QString& key, const QString& title) {
    auto value = Async::Make<Value>(key, title);
    connect(value.get(), &Value::isEnabledChanged, this, &BindableBase::OnPropertiesChanged);
    return value;
}

std::shared_ptr<MediaFilterValueDataSource> MediaFilterDataSource::GetOrAddValue(const QString& key,
                                                                                 const QString& title) {
    const auto found = std::ranges::find(*values_, key, [](const auto& value) { return value->Key(); });
    if (found != values_->end()) return *found;
    const auto added = MakeValue(key, title);
    values_->Append(added);
    return added;
}

}  // namespace Tavu
