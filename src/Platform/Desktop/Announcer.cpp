#include "Announcer.h"

#include <Async/Task.h>

#include <QObject>

#include <dlfcn.h>

namespace {

/// A slot whose exception does not reach the sender.
class IndependentSlot : public QtPrivate::QSlotObjectBase {
public:
    explicit IndependentSlot(QSlotObjectBase* slot) : QSlotObjectBase(&Handle), slot_(slot) {}

private:
    static void Handle(int operation, QSlotObjectBase* self, QObject* receiver, void** arguments, bool* isEqual) {
        auto* slot = static_cast<IndependentSlot*>(self);
        switch (operation) {
            case Call: try { slot->slot_->call(receiver, arguments);
                } catch (...) {
                    Async::unobservedFailure(std::current_exception());
                }
                break;
            case Compare: *isEqual = slot->slot_->compare(arguments); break;
            case Destroy:
                slot->slot_->destroyIfLastRef();
                delete slot;
                break;
            default: break;
        }
    }

    QSlotObjectBase* const slot_;
};

}  // namespace

/// Replaces Qt's function of this name, which every `connect` with a function calls.
QMetaObject::Connection QObject::connectImpl(const QObject* sender, void** signal, const QObject* receiver, void** slot,
                                             QtPrivate::QSlotObjectBase* slotObject, Qt::ConnectionType type,
                                             const int* types, const QMetaObject* senderMetaObject) {
    static const auto next = reinterpret_cast<decltype(&QObject::connectImpl)>(
        dlsym(RTLD_NEXT,
              "_ZN7QObject11connectImplEPKS_PPvS1_S3_PN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPKiPK11"
              "QMetaObject"));
    if (dynamic_cast<const Platform::Announcer*>(sender)) slotObject = new IndependentSlot(slotObject);
    return next(sender, signal, receiver, slot, slotObject, type, types, senderMetaObject);
}

namespace Platform {

Announcer::~Announcer() = default;

}  // namespace Platform
