#include "PreferencesPageDataSource.h"

#include "SettingsSections.h"

#include <App/Popups/FlyoutContainer.h>
#include <App/Popups/Toast.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>

#include <QFileInfo>

namespace Tavu {

void PreferencesPageDataSource::Show(std::optional<PreferencesPageSection> section, std::stop_token visit) {
    if (section && Shown()) return Shown()->Select(*section);
    const auto panel = Async::Make<PreferencesPageDataSource>();
    if (section) panel->Select(*section);
    TavuNet::LogExceptionIfFaulted(FlyoutContainer::DisplayFlyoutAsync(panel, {}, visit));
}

PreferencesPageDataSource* PreferencesPageDataSource::Shown() {
    const auto* panel = FlyoutContainer::Shown();
    return panel ? qobject_cast<PreferencesPageDataSource*>(panel->DataSource()) : nullptr;
}

PreferencesPageDataSource::PreferencesPageDataSource() {
    sections_->Append(MakeSettingsSections());
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, this,
                     [this] { TavuNet::LogExceptionIfFaulted(TellIfUnsavedAsync()); });
}

/// Tells the user only once, until a change is saved again. Only the latest of several changes counts.
Async::Task<> PreferencesPageDataSource::TellIfUnsavedAsync() {
    const int change = ++changes_;
    try {
        co_await Preferences::Current()->SavedAsync();
        if (change == changes_) isUnsaved_ = false;
    } catch (const std::runtime_error&) {  // the preferences log it
        if (change == changes_ && !std::exchange(isUnsaved_, true)) TavuNet::LogExceptionIfFaulted(TellUnsavedAsync());
    }
}

Async::Task<> PreferencesPageDataSource::TellUnsavedAsync() {
    const auto findClosedFolder = [] {
        for (const QString& folder : {Platform::ConfigFolder(), Platform::DataFolder()}) {
            QFileInfo place(folder);
            while (!place.exists() && !place.isRoot()) place.setFile(place.path());  // it would be created there
            if (!place.isWritable()) return folder;
        }
        return QString();
    };
    const QString folder = co_await Async::RunInBackground(findClosedFolder);
    Toast::Show({.type = MessageType::Error,
                 .title = Resources::GetString("PreferencesPageDataSource_GetHeader_Settings"),
                 .content = folder.isEmpty() ? tr("Your changes couldn’t be saved because the disk is full. Free up "
                                                  "some space before you close Tavu, or they will be lost.")
                                             : tr("Your changes couldn’t be saved because Tavu can’t write to “%1”. "
                                                  "They will be lost when you close Tavu.")
                                                   .arg(folder)});
}

QString PreferencesPageDataSource::GetHeader() const {
    return Resources::GetString("PreferencesPageDataSource_GetHeader_Settings");
}

void PreferencesPageDataSource::Select(PreferencesPageSection section) {
    const auto found = std::ranges::find(*sections_, section, [](const auto& each) { return each->Section(); });
    Select(found == sections_->end() ? 0 : int(found - sections_->begin()));
}

void PreferencesPageDataSource::Select(int index) {
    if (index < 0 || index >= sections_->Count()) return;
    if (!SetProperty(selected_, index, &PreferencesPageDataSource::selectedChanged) || loaded_.empty()) return;
    LoadSelected();
    TavuNet::Log("PreferencesControl").Debug("Activated {0} pivot", TavuNet::EnumName(Selected()->Section()));
}

void PreferencesPageDataSource::OnFlyoutLoaded() { LoadSelected(); }

void PreferencesPageDataSource::OnFlyoutUnloaded() {
    for (auto* section : std::exchange(loaded_, {})) section->OnFlyoutUnloaded();
}

void PreferencesPageDataSource::LoadSelected() {
    auto* section = Selected();
    ReportPageNavigation({{"page", "settings"}, {"pane", QString::fromLatin1(TavuNet::EnumName(section->Section()))}});
    if (std::ranges::find(loaded_, section) != loaded_.end()) return;
    loaded_.push_back(section);
    section->OnFlyoutLoaded();
    TavuNet::LogExceptionIfFaulted(section->LoadStateAsync({}, Token()));
}

}  // namespace Tavu
