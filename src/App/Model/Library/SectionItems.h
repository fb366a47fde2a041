#pragma once

#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

#include <QtQml/qqmlregistration.h>
#include <QAbstractListModel>

namespace Tavu {

/// Everything that a section of a server holds. It is as long as the section from the start, and asks for the items in
/// windows when somebody looks at them, the latest look first. Main thread only.
class SectionItems : public QAbstractListModel, public Async::Object {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString error READ Error NOTIFY errorChanged)

public:
    static constexpr int WindowSize = 50;

    enum Role { Title = Qt::UserRole, Subtitle, Picture, Progress, IsFresh };

    SectionItems(TavuNet::TavuClient::Pointer client, QString path)
        : client_(std::move(client)), path_(std::move(path)) {}

    /// Gives the list its length. After a failure it tries again what was wanted.
    Q_INVOKABLE void Load();
    /// Why the latest request failed; empty when it did not.
    const QString& Error() const { return error_; }

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void errorChanged();

private:
    void Want(int window);
    Async::Task<> LoadWantedAsync(std::stop_token token);
    Async::Task<> LoadWindowAsync(int window, std::stop_token token);
    void Show(int window, const TavuNet::TavuContainer& container);
    void SetError(const QString& error);

    const TavuNet::TavuClient::Pointer client_;
    const QString path_;
    std::vector<std::shared_ptr<TavuNet::TavuItem>> items_;  ///< null where nobody has looked yet
    std::vector<int> wanted_;                                ///< windows, the latest last
    bool isLoading_ = false;
    QString error_;
};

}  // namespace Tavu
