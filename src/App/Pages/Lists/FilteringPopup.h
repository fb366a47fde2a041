#pragma once

#include "FiltersDataSource.h"

#include <App/Controls/Command.h>
#include <App/Popups/ModalDialog.h>

#include <variant>

namespace Tavu {

class PageBase;

/// The popup in which the user chooses the filter of a list. Each choice applies at once.
class FilteringPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::FiltersDataSource* filters READ Filters CONSTANT)

public:
    explicit FilteringPopup(std::shared_ptr<FiltersDataSource> filters) : filters_(std::move(filters)) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Pages/Lists/FilteringPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::NonFullscreen; }

private:
    FiltersDataSource* Filters() const { return filters_.get(); }

    const std::shared_ptr<FiltersDataSource> filters_;
};

/// The command that opens the popup. It is toggled while the list does not show everything.
class FilterCommand : public Command {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit FilterCommand(PageBase& page);

    /// Null hides the command.
    void SetFilters(const std::shared_ptr<FiltersDataSource>& filters);

private:
    std::shared_ptr<FiltersDataSource> filters_;  ///< null before the page has its data
};

}  // namespace Tavu
