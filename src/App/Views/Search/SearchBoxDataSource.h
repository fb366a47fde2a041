#pragma once

#include "QuickSearchFlyoutDataSource.h"

namespace Tavu {

class FlyoutContainer;

/// The search box of the shell. It searches while people type, and at once on Enter. The results come in a panel beside
/// the page, while the keyboard stays in the box. In a narrow window they cover the page and take the keyboard, so they
/// wait for Enter there. An old server has no quick search: its results have a page. Main thread only.
class SearchBoxDataSource : public Tavu::BindableBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString text READ Text NOTIFY textChanged)

public:
    SearchBoxDataSource();

    const QString& Text() const { return text_; }
    const std::shared_ptr<QuickSearchFlyoutDataSource>& QuickSearch() const { return quickSearch_; }

    // What people do in the box.

    Q_INVOKABLE void Edit(const QString& text);
    Q_INVOKABLE void Submit();
    /// Who goes elsewhere meanwhile does not want to be interrupted.
    Q_INVOKABLE void Leave() { typing_.End(); }
    /// Goes on to the results; false when there are none on show.
    Q_INVOKABLE bool EnterResults();

    /// For what a page names. The results take the keyboard.
    void Search(const QString& text);

signals:
    void textChanged();

private:
    enum class Keyboard { InBox, InResults };

    void SetText(const QString& text) { SetProperty(text_, text, &SearchBoxDataSource::textChanged); }
    Async::Task<> SearchSoonAsync(std::stop_token typing);
    void Search(Keyboard keyboard);
    void HandleSearchRequest(Keyboard keyboard);
    /// The panel with the results; null while it is closed.
    FlyoutContainer* Panel() const;

    QString text_;
    const std::shared_ptr<QuickSearchFlyoutDataSource> quickSearch_ = Async::Make<QuickSearchFlyoutDataSource>();
    Async::Latest typing_{Token()};
};

}  // namespace Tavu
