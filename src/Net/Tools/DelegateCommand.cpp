#include "DelegateCommand.h"

#include <Net/Tracing/Invariant.h>

#include <fmt/format.h>

namespace TavuNet {

DelegateCommand::DelegateCommand(std::function<void()> execute, std::function<bool()> canExecute, QObject* parent)
    : DelegateCommand([execute](const QVariant&) { execute(); }, std::move(canExecute), parent) {}

DelegateCommand::DelegateCommand(Action execute, std::function<bool()> canExecute, QObject* parent)
    : QObject(parent), execute_(std::move(execute)), canExecute_(std::move(canExecute)) {}

void DelegateCommand::Refuse(const QVariant& parameter, const char* wanted) {
    const char* given = parameter.isValid() ? parameter.typeName() : "nothing";
    Invariant::Assert(false, fmt::format("The command takes {0} and was given {1}", wanted, given));
}

}  // namespace TavuNet
