#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/Preferences/Preference.h>

#include <QStringList>
#include <QUrl>
#include <QVariant>

namespace Tavu {

/// A line in a section of the settings. A plain `SettingLine` is the heading of the lines below. The QML file `view`
/// shows the line, and gets it as the property `line`.
class SettingLine : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QUrl view MEMBER view_ CONSTANT)
    Q_PROPERTY(QString title READ Title NOTIFY titleChanged)
    Q_PROPERTY(QString hint READ Hint NOTIFY titleChanged)
    Q_PROPERTY(bool isEnabled READ IsEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(bool isVisible READ IsVisible NOTIFY propertiesChanged)

public:
    explicit SettingLine(QString title, const QString& view = "SettingHeading")
        : view_(QStringLiteral("qrc:/qt/qml/Tavu/App/Views/Settings/%1.qml").arg(view)), title_(std::move(title)) {}

    const QString& Title() const { return title_; }
    void SetTitle(const QString& title) { SetProperty(title_, title, &SettingLine::titleChanged); }
    const QString& Hint() const { return hint_; }
    bool IsEnabled() const;
    bool IsVisible() const { return !isWanted_ || isWanted_(); }

    // Called by the section that creates the line.

    /// Adds an explanation below the title.
    SettingLine& Explain(const QString& hint);
    /// Enables the line only while all its conditions hold. The section calls `OnPropertiesChanged` when one of them
    /// may have changed.
    SettingLine& EnableWhile(std::function<bool()> condition);
    /// The same, but the line follows the preference by itself.
    SettingLine& EnableWhile(const ReadOnlyPreference<bool>& preference);
    /// Shows the line only while the condition holds. The section calls `OnPropertiesChanged` when that may have
    /// changed.
    SettingLine& ShowWhile(std::function<bool()> condition);
    /// Disables the line for restricted and locked users.
    SettingLine& Protect();

signals:
    void titleChanged();

private:
    const QUrl view_;
    QString title_;
    QString hint_;
    std::vector<std::function<bool()>> conditions_;
    std::function<bool()> isWanted_;
};

/// A line with a control whose changes take effect at once.
class SettingValue : public Tavu::SettingLine {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    /// A flag, a number, a text, or the index of a choice, which is -1 when none is selected.
    Q_PROPERTY(QVariant value READ Value WRITE SetValue NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList choices READ Choices CONSTANT)

public:
    /// How the control reads its value, and stores a new one.
    struct Binding {
        std::function<QVariant()> read;
        std::function<void(const QVariant&)> write;
    };
    SettingValue(QString title, const QString& view, Binding binding, QStringList choices = {})
        : SettingLine(std::move(title), view), binding_(std::move(binding)), choices_(std::move(choices)) {}

    QVariant Value() const { return binding_.read(); }
    /// Afterwards the control shows the stored value, which is the old one if the user may not change it.
    void SetValue(const QVariant& value);
    const QStringList& Choices() const { return choices_; }

private:
    const Binding binding_;
    const QStringList choices_;
};

/// A line with a whole number between two limits.
class SettingRange : public Tavu::SettingValue {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(int from READ From NOTIFY propertiesChanged)
    Q_PROPERTY(int to READ To NOTIFY propertiesChanged)

public:
    SettingRange(QString title, Binding binding, int from, int to)
        : SettingValue(std::move(title), "RangeSetting", std::move(binding)), from_(from), to_(to) {}

    int From() const { return from_; }
    int To() const { return to_; }
    /// Leaves the value as it is.
    void SetLimits(int from, int to) {
        from_ = from;
        to_ = to;
        OnPropertiesChanged();
    }

private:
    int from_;
    int to_;
};

/// A line with a button.
class SettingButton : public Tavu::SettingLine {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString label MEMBER label_ CONSTANT)
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY isBusyChanged)

public:
    SettingButton(QString title, QString label, std::function<Async::Task<>(std::stop_token)> act)
        : SettingLine(std::move(title), "ButtonSetting"), label_(std::move(label)), act_(std::move(act)) {}

    bool IsBusy() const { return isBusy_; }
    /// Does nothing while the former press is still being carried out.
    Q_INVOKABLE void Press();

signals:
    void isBusyChanged();

private:
    Async::Task<> ActAsync(std::stop_token token);

    const QString label_;
    const std::function<Async::Task<>(std::stop_token)> act_;
    bool isBusy_ = false;
};

}  // namespace Tavu
