#pragma once

#include <Net/Http/TavuHttpResponse.h>
#include <Net/TavuException.h>

namespace TavuNet {

/// Waits for an answer of which only the status matters, and fails when the request was not successful.
inline Async::Task<> ExpectSuccess(Async::Task<std::shared_ptr<TavuHttpResponse>> answer, std::stop_token token) {
    const auto response = co_await answer;
    co_await response->ThrowIfUnsuccessfulAsync(token);
    // Some commands are GET requests, which a hotel's network redirects to its login page.
    if (response->IsFromStranger()) throw TavuException("Another server has answered: " + response->Url().host());
}

}  // namespace TavuNet
