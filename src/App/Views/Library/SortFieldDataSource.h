#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

struct SortFieldState {
    QString ascendingKey;
    bool defaultIsAscending = false;
    QString descendingKey;
    bool isAscending = true;
    bool isDefault = false;
    bool isSelected = false;
    QString key;
    QString title;

    void Members(TavuNet::Saved& saved) {
        saved("AscendingKey", ascendingKey);
        saved("DefaultIsAscending", defaultIsAscending);
        saved("DescendingKey", descendingKey);
        saved("IsAscending", isAscending);
        saved("IsDefault", isDefault);
        saved("IsSelected", isSelected);
        saved("Key", key);
        saved("Title", title);
    }
};

/// A field by which the server can sort a section, and the direction. Main thread only.
class SortFieldDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(bool isSelected READ IsSelected NOTIFY propertiesChanged)
    Q_PROPERTY(bool isAscending READ IsAscending NOTIFY propertiesChanged)
    Q_PROPERTY(bool isUsual READ IsDefaultWithDefaultOrientation NOTIFY propertiesChanged)

public:
    explicit SortFieldDataSource(SortFieldState state) : state_(std::move(state)) {}
    const SortFieldState& State() const { return state_; }

    /// "titleSort". The saved choice refers to it.
    const QString& Key() const { return state_.key; }
    const QString& Title() const { return state_.title; }

    bool IsSelected() const { return state_.isSelected; }
    void SetSelected(bool isSelected) { Set(state_.isSelected, isSelected); }
    bool IsAscending() const { return state_.isAscending; }
    void SetAscending(bool isAscending) { Set(state_.isAscending, isAscending); }

    /// Whether the server sorts by this field unless it is told otherwise.
    bool IsDefault() const { return state_.isDefault; }
    bool DefaultIsAscending() const { return state_.defaultIsAscending; }
    bool IsDefaultWithDefaultOrientation() const { return IsDefault() && IsAscending() == DefaultIsAscending(); }

    /// The value of the query parameter "sort" for the present direction, still percent-encoded.
    const QString& GetSortKey() const { return IsAscending() ? state_.ascendingKey : state_.descendingKey; }

    /// "Title (ascending)", for the log.
    QString ToString() const { return Title() + (IsAscending() ? " (ascending)" : " (descending)"); }

private:
    void Set(bool& stored, bool value) {
        if (std::exchange(stored, value) != value) OnPropertiesChanged();
    }

    SortFieldState state_;
};

}  // namespace Tavu
