#pragma once

#include "QuickSearchFlyoutDataSource.h"

namespace Tavu {

class FlyoutContainer;

/// The search box of the shell. It searches when the user pauses while typing, or presses Enter. The results appear in
/// a panel beside the page, and the focus stays in the box. In a narrow window the panel covers the page and takes the
/// focus, so it opens only on Enter. Old servers have no quick search: Enter opens the page `SearchResultsPage`
/// instead. Main thread only.
class SearchBoxDataSource : public Tavu::BindableBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString text READ Text NOTIFY textChanged)

public:
    SearchBoxDataSource();

    const QString& Text() const { return text_; }

    // Actions of the user in the box.

    Q_INVOKABLE void Edit(const QString& text);
    Q_INVOKABLE void Submit();
    /// The focus has left the box. Cancels a search that has not begun yet, because its panel would disturb.
    Q_INVOKABLE void Leave() { typing_.End(); }
    /// Moves the focus to the results; false when none are shown.
    Q_INVOKABLE bool EnterResults();

    /// Searches for a text that comes from a page, such as an actor's name. The results take the focus, and the box
    /// keeps what the user has typed.
    void Search(const QString& text) { Search(text, Keyboard::InResults); }

signals:
    void textChanged();
    /// The results for the text are on their way to the screen. What the user types next may be another search.
    void searched();

private:
    enum class Keyboard { InBox, InResults };

    void SetText(const QString& text) { SetProperty(text_, text, &SearchBoxDataSource::textChanged); }
    Async::Task<> SearchSoonAsync(std::stop_token typing);
    void Search(const QString& text, Keyboard keyboard);
    void HandleSearchRequest(const QString& text, Keyboard keyboard);
    /// The panel with the results; null while it is closed.
    FlyoutContainer* Panel() const;

    QString text_;
    const std::shared_ptr<QuickSearchFlyoutDataSource> quickSearch_ = Async::Make<QuickSearchFlyoutDataSource>();
    Async::Latest typing_{Token()};
};

}  // namespace Tavu
