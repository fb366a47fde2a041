#include "Toast.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void Toast::Show(News news) {
    Async::Home::Main().Post([news = std::move(news)] {
        if (Toast* toast = Current()) toast->ShowHere(news);
        else Log("Toast").Warning("Could not show toast because shell doesn't yet exist: {0}", news.content);
    });
}

void Toast::ShowHere(const News& news) {
    if (!isAppInForeground_) return LogExceptionIfFaulted(ShowOutsideAsync(news, Token()));
    Log("Toast").Crumb("Showing dialog instead of toast, since the app is visible (title: {0}, content: {1})",
                       news.title, news.content);
    ModelessMessageDataSource::CreateToast(news.type, news.content, ModelessMessageDuration::Medium, messages_, clock_);
    if (news.onActivated) news.onActivated(true);
}

Async::Task<> Toast::ShowOutsideAsync(News news, std::stop_token token) {
    Log("Toast").Crumb("Showing toast (title: {0}, content: {1})", news.title, news.content);
    try {
        const bool isActivated = co_await notifications_->ShowAsync({news.title, news.content, news.imageFile}, token);
        if (isActivated) emit clicked();
        if (news.onActivated) news.onActivated(isActivated);
    } catch (const std::runtime_error&) {
        Log("Toast").Failed("calling CreateToastNotifier");
    }
}

}  // namespace Tavu
