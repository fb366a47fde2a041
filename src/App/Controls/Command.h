#pragma once

#include <App/Binding/BindableBase.h>

#include <QRectF>

namespace Tavu {

/// Something that the user can do, shown as a button or as a line of a menu. Its owner connects `triggered` and may
/// change the other properties at any time. Main thread only.
///
///     const auto shuffle = Async::Make<Command>("shuffle", tr("Shuffle"), "shuffle");
///     connect(shuffle.get(), &Command::triggered, this, &ArtistPage::Shuffle);
class Command : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    /// What the usage metrics and the tests call it: "players", "refresh". People never see it.
    Q_PROPERTY(QString name MEMBER name_ CONSTANT)
    Q_PROPERTY(QString text READ Text WRITE SetText NOTIFY textChanged)
    /// The text, unless another tool tip was set.
    Q_PROPERTY(QString toolTip READ ToolTip WRITE SetToolTip NOTIFY textChanged)
    Q_PROPERTY(QString glyph READ Glyph WRITE SetGlyph NOTIFY glyphChanged)
    Q_PROPERTY(bool isEnabled READ IsEnabled WRITE SetEnabled NOTIFY isEnabledChanged)
    Q_PROPERTY(bool isHidden READ IsHidden WRITE SetHidden NOTIFY isHiddenChanged)
    /// What the command stands for is on now: the item is synced, another player is controlled.
    Q_PROPERTY(bool isToggled READ IsToggled WRITE SetToggled NOTIFY isToggledChanged)
    /// The text says what no symbol can, such as how far a download is: it is shown even where other commands have only
    /// a symbol.
    Q_PROPERTY(bool isTextNeeded READ IsTextNeeded WRITE SetTextNeeded NOTIFY isTextNeededChanged)
    Q_PROPERTY(bool isHiddenInNarrowWindow MEMBER isHiddenInNarrowWindow CONSTANT)
    Q_PROPERTY(bool beginsGroup MEMBER beginsGroup CONSTANT)

public:
    Command() : BindableBase(MadeBy::Qml) {}
    explicit Command(QString name, QString text = {}, QString glyph = {})
        : name_(std::move(name)), text_(std::move(text)), glyph_(std::move(glyph)) {}

    const QString& Name() const { return name_; }
    const QString& Text() const { return text_; }
    void SetText(const QString& text) { SetProperty(text_, text, &Command::textChanged); }
    const QString& ToolTip() const { return toolTip_.isEmpty() ? text_ : toolTip_; }
    void SetToolTip(const QString& toolTip) { SetProperty(toolTip_, toolTip, &Command::textChanged); }
    const QString& Glyph() const { return glyph_; }
    void SetGlyph(const QString& glyph) { SetProperty(glyph_, glyph, &Command::glyphChanged); }
    bool IsEnabled() const { return isEnabled_; }
    void SetEnabled(bool isEnabled) { SetProperty(isEnabled_, isEnabled, &Command::isEnabledChanged); }
    bool IsHidden() const { return isHidden_; }
    void SetHidden(bool isHidden) { SetProperty(isHidden_, isHidden, &Command::isHiddenChanged); }
    bool IsToggled() const { return isToggled_; }
    void SetToggled(bool isToggled) { SetProperty(isToggled_, isToggled, &Command::isToggledChanged); }
    bool IsTextNeeded() const { return isTextNeeded_; }
    void SetTextNeeded(bool isNeeded) { SetProperty(isTextNeeded_, isNeeded, &Command::isTextNeededChanged); }

    // Set these before the command is shown.

    bool isHiddenInNarrowWindow = false;
    bool beginsGroup = false;  ///< has a separator above it in a menu

signals:
    /// `button` is the rectangle of the button in the window, so that a popup can open there.
    void triggered(const QRectF& button);

    void textChanged();
    void glyphChanged();
    void isEnabledChanged();
    void isHiddenChanged();
    void isToggledChanged();
    void isTextNeededChanged();

private:
    QString name_;
    QString text_;
    QString toolTip_;
    QString glyph_;
    bool isEnabled_ = true;
    bool isHidden_ = false;
    bool isToggled_ = false;
    bool isTextNeeded_ = false;
};

}  // namespace Tavu
