#pragma once

#include "ComboBoxValue.h"
#include "SettingLine.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Popups/FlyoutDataSource.h>
#include <Core/Application/IMainWindow.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

/// A section of the settings. Changes take effect at once, and the section shows the stored values, whoever changed
/// them. A feature has its section in its own folder, where CMakeLists.txt names it, as in
/// `SETTINGS SyncPreferencesFlyoutDataSource`:
///
///     SyncPreferencesFlyoutDataSource::SyncPreferencesFlyoutDataSource()
///         : SettingsFlyoutDataSourceBase(PreferencesPageSection::Sync, tr("Sync"), "cloud-arrow-down") {
///         Add(tr("Use mobile data"), Preferences::Current()->SyncUseCellularData);
///     }
///
/// The panel creates all sections each time it opens, so constructors must not wait for the network. What comes from
/// there is loaded by `LoadStateAsync`, when the user first looks at the section. Main thread only.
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

    /// Whether the user may change protected settings. Restricted and locked users only see them.
    bool IsProtectedPreferenceEnabled() const { return Preferences::Current()->AreProtectedPreferencesAvailable(); }

protected:
    // Each adds a line, in the order in which the user sees them.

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
    /// A preference from 0 to 100.
    SettingLine& AddPercentage(QString title, Preference<int>& preference);
    /// Adds a line that is more than a preference. The section calls `OnPropertiesChanged` when its value changes.
    template <std::derived_from<SettingLine> Line>
    Line& AddLine(std::shared_ptr<Line> line) {
        lines_->Append(line);
        return *line;
    }
    /// Adds a line that follows `preference`, and is disabled for users who may not change it.
    SettingLine& AddFollowing(const PreferenceRow& preference, const std::shared_ptr<SettingLine>& line);

private:
    ListModel* LinesData() const { return lines_.get(); }

    const PreferencesPageSection section_;
    const QString title_;
    const QString glyph_;
    const std::shared_ptr<ObservableCollection<SettingLine>> lines_ = Async::Make<ObservableCollection<SettingLine>>();
};

}  // namespace Tavu
