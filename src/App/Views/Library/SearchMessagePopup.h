#pragma once

#include <App/Popups/ModalDialog.h>
#include <Async/Scope.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

enum class SearchMessagePopupOutcome { Cancel = 0, Search = 1 };

/// Asks what to look for in a directory that can be searched, as channels have them, until something is found.
class SearchMessagePopup : public ModalDialog<SearchMessagePopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString prompt READ Prompt CONSTANT)
    Q_PROPERTY(bool isSearching READ IsSearching NOTIFY changed)
    /// Why there is nothing to show; empty while there is nothing to say.
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY changed)

public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    explicit SearchMessagePopup(std::shared_ptr<TavuNet::TavuItem> directory) : item_(std::move(directory)) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Library/SearchMessagePopup.qml"); }

    QString Title() const { return item_->Get("title"); }
    QString Prompt() const { return item_->Get("prompt"); }
    bool IsSearching() const { return isSearching_; }
    const QString& ErrorText() const { return errorText_; }

    /// Where to look, with what was looked for last in its address.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const { return item_; }
    /// What was found; null until then.
    const Container& Result() const { return result_; }

    /// In place of a search that is still under way. Does nothing without a text.
    Q_INVOKABLE void Search(const QString& query);
    /// The user is typing something else.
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
