#include "HttpPlayerRequestHandler.h"

#include "PlayerRequestHandler.h"

#include <Async/Thread.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<TavuHttpAnswer> HttpPlayerRequestHandler::HandleRequestAsync(TavuHttpRequest request,
                                                                         std::stop_token token) {
    const PlayerCommand command{.path = request.url.path(),
                                .query = request.Query(),
                                .headers = request.headers,
                                .peer = request.info.remoteAddress,
                                .wait = token};
    co_return co_await Async::RunAt(Async::Home::Main(),
                                    [player = player_, command] { return player->HandleRequestAsync(command); });
}

}  // namespace Tavu
