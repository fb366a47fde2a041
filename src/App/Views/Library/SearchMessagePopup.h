#pragma once

#include <App/Popups/ModalDialog.h>
#include <Async/Scope.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

enum class SearchMessagePopupOutcome { Cancel = 0, Search = 1 };

/// Asks for a search text for a directory that can be searched, as in channels. Stays open until a search has results.
class SearchMessagePopup : public ModalDialog<SearchMessagePopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString prompt READ Prompt CONSTANT)
    Q_PROPERTY(bool isSearching READ IsSearching NOTIFY changed)
    /// Why the last search has no result; empty when there is no error.
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY changed)

public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    explicit SearchMessagePopup(std::shared_ptr<TavuNet::TavuItem> directory) : item_(std::move(directory)) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Library/SearchMessagePopup.qml"); }

    QString Title() const { return item_->Get("title"); }
    QString Prompt() const { return item_->Get("prompt"); }
    bool IsSearching() const { return isSearching_; }
    const QString& ErrorText() const { return errorText_; }

    /// The directory to search. Its address contains the last search text.
    /// The results; null until a search has any.
    const Container& Result() const { return result_; }

    /// Cancels a search that is still running. Does nothing for an empty text.
    Q_INVOKABLE void Search(const QString& query);
    /// Removes the error while the user types another text.
    Q_INVOKABLE void ForgetError() { Show(isSearching_, {}); }

signals:
    void changed();

protected:
    SearchMessagePopupOutcome GetOutcome() const override {
        return result_ ? SearchMessagePopupOutcome::Search : SearchMessagePopupOutcome::Cancel;
    }

private:
    Async::Task<> SearchAsync(std::stop_token run);
    void Show(bool isSearching, const QString& errorText);

    const std::shared_ptr<TavuNet::TavuItem> item_;
    Container result_;
    bool isSearching_ = false;
    QString errorText_;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
