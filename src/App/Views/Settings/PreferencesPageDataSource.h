#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// The settings: a panel beside the page with a section for each part of the application.
class PreferencesPageDataSource : public Tavu::FlyoutDataSource {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* sections READ SectionsData CONSTANT)
    Q_PROPERTY(Tavu::SettingsFlyoutDataSourceBase* selected READ Selected NOTIFY selectedChanged)
    Q_PROPERTY(int selectedIndex READ SelectedIndex WRITE Select NOTIFY selectedChanged)

public:
    /// Opens the panel at a section. If the panel is open already, it shows that section, or closes when `section` is
    /// none.
    static void Show(std::optional<PreferencesPageSection> section, std::stop_token visit);
    /// Null while the panel is closed.
    static PreferencesPageDataSource* Shown();

    /// Tells the user that changed settings are not saved to the disk, and why.
    static Async::Task<> TellUnsavedAsync();

    PreferencesPageDataSource();

    /// Selects the first section if this one does not exist.
    void Select(PreferencesPageSection section);
    void Select(int index);
    int SelectedIndex() const { return selected_; }
    SettingsFlyoutDataSourceBase* Selected() const { return (*sections_)[selected_].get(); }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Settings/PreferencesControl.qml"); }
    QString GetHeader() const override;
    void OnFlyoutLoaded() override;
    void OnFlyoutUnloaded() override;

signals:
    void selectedChanged();

private:
    ListModel* SectionsData() const { return sections_.get(); }
    void LoadSelected();
    Async::Task<> TellIfUnsavedAsync();

    const std::shared_ptr<ObservableCollection<SettingsFlyoutDataSourceBase>> sections_ =
        Async::Make<ObservableCollection<SettingsFlyoutDataSourceBase>>();
    int selected_ = 0;
    std::vector<SettingsFlyoutDataSourceBase*> loaded_;  ///< those seen so far; empty while the panel is closed
    int changes_ = 0;
    bool isUnsaved_ = false;  ///< the user has been told that changes are not saved
};

}  // namespace Tavu
