#include "SettingLine.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

bool SettingLine::IsEnabled() const {
    return std::ranges::all_of(conditions_, [](const auto& holds) { return holds(); });
}

SettingLine& SettingLine::Explain(const QString& hint) {
    SetProperty(hint_, hint, &SettingLine::titleChanged);
    return *this;
}

SettingLine& SettingLine::EnableWhile(std::function<bool()> condition) {
    conditions_.push_back(std::move(condition));
    return *this;
}

SettingLine& SettingLine::EnableWhile(const ReadOnlyPreference<bool>& preference) {
    preference.Follow(this, [this] { OnPropertiesChanged(); });
    return EnableWhile([&preference] { return preference(); });
}

SettingLine& SettingLine::ShowWhile(std::function<bool()> condition) {
    isWanted_ = std::move(condition);
    return *this;
}

SettingLine& SettingLine::Protect() {
    return EnableWhile([] { return Preferences::Current()->AreProtectedPreferencesAvailable(); });
}

void SettingValue::SetValue(const QVariant& value) {
    if (IsEnabled() && value != Value()) TavuNet::LogExceptionIfThrown([&] { binding_.write(value); });
    OnPropertiesChanged();
}

void SettingButton::Press() {
    if (!isBusy_) TavuNet::LogExceptionIfFaulted(ActAsync(Token()));
}

Async::Task<> SettingButton::ActAsync(std::stop_token token) {
    SetProperty(isBusy_, true, &SettingButton::isBusyChanged);
    const auto end = qScopeGuard([this] { SetProperty(isBusy_, false, &SettingButton::isBusyChanged); });
    co_await act_(token);
}

}  // namespace Tavu
