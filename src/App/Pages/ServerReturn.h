#pragma once

#include <Async/Scope.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

/// Whether a request failed because the server did not answer: it is away, or was for a moment.
inline bool IsUnanswered(const std::exception_ptr& failure) {
    return TavuNet::IsOrComesOf<TavuNet::HttpRequestException>(failure) || TavuNet::IsTimeoutException(failure);
}

/// The server that an item comes from: null when it is unknown. Without an item, the primary server.
inline std::shared_ptr<TavuNet::TavuServer> ServerBehind(const std::shared_ptr<TavuNet::TavuItem>& item) {
    const auto* manager = TavuNet::TavuServerManager::Current();
    return item && item->Client() ? manager->FindServer(item->ServerId()) : manager->PrimaryServer();
}

/// Notices when a server can be reached again, maybe at another address. Main thread only.
class ServerReturn {
public:
    /// Watches the server from now on, until `lifetime` stops. Without a server this never happens.
    explicit ServerReturn(const std::shared_ptr<TavuNet::TavuServer>& server, std::stop_token lifetime = {})
        : absence_(std::move(lifetime)), token_(absence_.Begin()) {
        if (!server) return;
        const auto look = [this, id = server->id](const std::shared_ptr<TavuNet::TavuDevice>& device) {
            if (device->id == id && device->IsAvailable()) Happen();
        };
        using TavuNet::TavuServerManager;
        const auto* manager = TavuServerManager::Current();
        Platform::Listen(manager, &TavuServerManager::activeConnectionStateChanged, &context_, look);
        Platform::Listen(manager, &TavuServerManager::activeConnectionChanged, &context_,
                         [look](const auto& device, const auto&, const auto& former) {
                             // A change between two connections that both work is no return.
                             const bool isGood = former && TavuNet::IsAvailableOrUntested(former->State()) &&
                                                 device->GetConnectionForAddress(former->address);
                             if (!isGood) look(device);
                         });
    }

    /// Also asks the server itself every few seconds: its connection is tested only now and then, and not at all while
    /// it counts as good, although a request has failed on it. A server that answers the first question on a good
    /// connection was away for a moment or not at all: it counts as back after `patience`, or never without one.
    void Ask(const std::shared_ptr<TavuNet::TavuServer>& server, std::optional<std::chrono::seconds> patience = {}) {
        if (server) TavuNet::LogExceptionIfFaulted(AskAsync(this, server, patience, token_));
    }

    /// For a page that shows a message when the server did not answer: ends when the server can be asked again.
    static Async::Task<> WaitAsync(std::shared_ptr<TavuNet::TavuServer> server, std::stop_token visit,
                                   std::optional<std::chrono::seconds> patience = std::chrono::seconds(10)) {
        ServerReturn back(server, visit);
        back.Ask(server, patience);
        co_await Async::Stopped(back.Token()).Ended();
        Async::ThrowIfCanceled(visit);
    }

    bool HasHappened() const { return hasHappened_; }
    /// Stops when the server is back. A dialog about the lost connection closes with this token.
    std::stop_token Token() const { return token_; }

private:
    void Happen() {
        hasHappened_ = true;
        absence_.End();
    }
    /// `back` exists as long as the token has not stopped.
    static Async::Task<> AskAsync(ServerReturn* back, std::shared_ptr<TavuNet::TavuServer> server,
                                  std::optional<std::chrono::seconds> patience, std::stop_token token) {
        using namespace std::chrono_literals;
        bool wasAway = !server->IsAvailable();
        for (auto pause = 1s; !co_await server->IsReachableAsync(token); pause = std::min(pause + 1s, 5s)) {
            wasAway = true;
            co_await Async::Clock::Current().DelayAsync(pause, token);
        }
        if (!wasAway) {
            if (!patience) co_return;
            co_await Async::Clock::Current().DelayAsync(*patience, token);
        }
        back->Happen();
    }

    QObject context_;
    Async::Latest absence_;
    const std::stop_token token_;
    bool hasHappened_ = false;
};

}  // namespace Tavu
