#pragma once

#include <QObject>

namespace TavuNet {
class TavuServerManager;
enum class PrimaryServerChangeReason;
}  // namespace TavuNet

namespace Tavu {

class EventManager;

/// Makes usage events of what others announce anyway: who signs in and out, which server is the primary one, what the
/// user sets. In the process with the window only.
class TavuMetricsEventRelayer : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    TavuMetricsEventRelayer(const EventManager& events, const TavuNet::TavuServerManager& serverManager);

private:
    void OnPrimaryServerChanged(const TavuNet::TavuServerManager& serverManager,
                                TavuNet::PrimaryServerChangeReason reason);
};

}  // namespace Tavu
