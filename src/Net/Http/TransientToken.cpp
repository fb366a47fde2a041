#include "TransientToken.h"

#include <Net/Model/TavuContainer.h>

namespace TavuNet {

Async::Task<QString> CreateTransientTokenAsync(TavuClient client) {
    const auto answer = co_await client.GetContainerAsync("/security/token?type=delegation&scope=all&duration=3600");
    co_return answer->Get("token");
}

}  // namespace TavuNet
