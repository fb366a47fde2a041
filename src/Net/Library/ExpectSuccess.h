#pragma once

#include <Net/Http/TavuHttpResponse.h>
#include <Net/TavuException.h>

namespace TavuNet {

/// For requests whose answer says nothing but whether it worked: fails when it did not.
inline Async::Task<> ExpectSuccess(Async::Task<std::shared_ptr<TavuHttpResponse>> answer, std::stop_token token) {
    const auto response = co_await answer;
    co_await response->ThrowIfUnsuccessfulAsync(token);
    // Servers take orders as GET, too, and a hotel's network leads those to its login page.
    if (response->IsFromStranger()) throw TavuException("Another server has answered: " + response->Url().host());
}

}  // namespace TavuNet
