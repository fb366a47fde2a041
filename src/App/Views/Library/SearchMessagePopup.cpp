#include "SearchMessagePopup.h"

#include <App/Popups/FailureText.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void SearchMessagePopup::Search(const QString& query) {
    if (query.isEmpty() || !IsOpen()) return;
    item_->addressParameters.Set("query", query);
    LogExceptionIfFaulted(SearchAsync(run_.Begin()));
}

Async::Task<> SearchMessagePopup::SearchAsync(std::stop_token run) {
    Show(true, {});
    QString problem = tr("No results");
    try {
        const auto answer = co_await TavuClient::FromItem(*item_)->GetContainerAsync(item_->Address(), run);
        if (!IsOpen()) co_return;
        if (!answer->Children().empty()) {
            result_ = answer;
            CloseByItself();
        }
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) co_return;
        problem = FailureText();
    }
    Show(false, result_ ? QString() : problem);
}

void SearchMessagePopup::Show(bool isSearching, const QString& errorText) {
    isSearching_ = isSearching;
    errorText_ = errorText;
    emit changed();
}

}  // namespace Tavu
