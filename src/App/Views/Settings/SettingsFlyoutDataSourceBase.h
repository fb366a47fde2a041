#pragma once

#include "ComboBoxValue.h"
#include "SettingLine.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Popups/FlyoutDataSource.h>
#include <Core/Application/IMainWindow.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

/// A section of the settings. What people change in it counts at once; it shows what counts, whoever changed it. A
/// feature brings its own from its own folder, where CMakeLists.txt names it, as in
/// `SETTINGS SyncPreferencesFlyoutDataSource`:
///
///     SyncPreferencesFlyoutDataSource::SyncPreferencesFlyoutDataSource()
///         : SettingsFlyoutDataSourceBase(PreferencesPageSection::Sync, tr("Sync"), "cloud-arrow-down") {
///         Add(tr("Also over mobile data"), Preferences::Current()->SyncUseCellularData);
///     }
///
/// A panel makes new ones each time it opens. That must not wait for the network: what comes from there is loaded by
/// `LoadStateAsync`, when people first look at the section. Main thread only.
class SettingsFlyoutDataSourceBase : public Tavu::FlyoutDataSource {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QUrl view READ View CONSTANT)
    Q_PROPERTY(QString glyph MEMBER glyph_ CONSTANT)
    Q_PROPERTY(Tavu::ListModel* lines READ LinesData CONSTANT)
    Q_PROPERTY(bool isProtectedPreferenceEnabled READ IsProtectedPreferenceEnabled NOTIFY propertiesChanged)

public:
    SettingsFlyoutDataSourceBase(PreferencesPageSection section, QString title, QString glyph);

    PreferencesPageSection Section() const { return section_; }
    const ObservableCollection<SettingLine>& Lines() const { return *lines_; }

    QString GetHeader() const override { return title_; }
    /// A `PreferencesContent`, which shows the lines. A section with more to show has one of its own.
    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Settings/PreferencesContent.qml"); }
    void OnPropertiesChanged() override;

    /// Restricted and locked users see protected settings, but cannot change them.
    bool IsProtectedPreferenceEnabled() const { return Preferences::Current()->AreProtectedPreferencesAvailable(); }

protected:
    // A line for each setting, in the order in which people see them.

    void AddHeading(QString title) { lines_->Append(Async::Make<SettingLine>(std::move(title))); }
    SettingLine& Add(QString title, Preference<bool>& preference);
    template <class T, class Form>
    SettingLine& Add(QString title, Preference<T, Form>& preference,
                     std::type_identity_t<std::vector<ComboBoxValue<T>>> choices) {
        const QStringList titles = ToTitles(choices);
        const auto read = [&preference, choices] { return QVariant(IndexOf(choices, preference())); };
        const auto write = [&preference, choices](const QVariant& index) {
            if (index.toInt() >= 0) preference.Set(choices.at(std::size_t(index.toInt())).value);
        };
        return AddFollowing(preference, Async::Make<SettingValue>(std::move(title), "ChoiceSetting",
                                                                  SettingValue::Binding{read, write}, titles));
    }
    /// From 0 to 100.
    SettingLine& AddPercentage(QString title, Preference<int>& preference);
    /// What is no preference, or more than that. Whoever adds it says when it changes.
    template <std::derived_from<SettingLine> Line>
    Line& AddLine(std::shared_ptr<Line> line) {
        lines_->Append(line);
        return *line;
    }
    /// Shows the present value of `preference`, and is grey for those who may not change it.
    SettingLine& AddFollowing(const PreferenceRow& preference, const std::shared_ptr<SettingLine>& line);

private:
    ListModel* LinesData() const { return lines_.get(); }

    const PreferencesPageSection section_;
    const QString title_;
    const QString glyph_;
    const std::shared_ptr<ObservableCollection<SettingLine>> lines_ = Async::Make<ObservableCollection<SettingLine>>();
};

}  // namespace Tavu
