#pragma once

#include <QObject>
#include <QVariant>

#include <functional>

namespace TavuNet {

/// What a button does, and whether it can at present:
///
///     Button {
///         enabled: page.play.canExecute
///         onClicked: page.play.Execute()
///     }
///
/// Whoever owns it emits `canExecuteChanged` when the answer may have changed.
class DelegateCommand : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool canExecute READ CanExecute NOTIFY canExecuteChanged)
public:
    /// Without `canExecute` it always can.
    explicit DelegateCommand(std::function<void()> execute, std::function<bool()> canExecute = {},
                             QObject* parent = nullptr);

    bool CanExecute() const { return !canExecute_ || canExecute_(); }
    Q_INVOKABLE void Execute(const QVariant& parameter = {}) { execute_(parameter); }

signals:
    void canExecuteChanged();

protected:
    using Action = std::function<void(const QVariant& parameter)>;
    DelegateCommand(Action execute, std::function<bool()> canExecute, QObject* parent);

    /// Notes that nothing was done with a parameter of another kind than the command takes.
    static void Refuse(const QVariant& parameter, const char* wanted);

private:
    Action execute_;
    std::function<bool()> canExecute_;
};

/// A command that takes a parameter. What comes from QML is converted: the text "5" is the number 5.
template <class T>
class DelegateCommandOf : public DelegateCommand {
public:
    explicit DelegateCommandOf(std::function<void(T)> execute, std::function<bool()> canExecute = {},
                               QObject* parent = nullptr)
        : DelegateCommand(Converted(std::move(execute)), std::move(canExecute), parent) {}

private:
    static Action Converted(std::function<void(T)> execute) {
        return [execute](const QVariant& parameter) {
            QVariant value = parameter;
            if (value.convert(QMetaType::fromType<T>())) execute(value.value<T>());
            else Refuse(parameter, QMetaType::fromType<T>().name());
        };
    }
};

}  // namespace TavuNet
