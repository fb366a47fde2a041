#pragma once

#include <QTranslator>

namespace TavuNet {

/// The texts of one room that users read, by their keys. They stand in its Resources.ts; a translation lies beside it
/// as Resources_de.ts. Any thread.
class TextCatalogue {
public:
    /// By the folder that `tavu_add_texts` gave them: "Tavu.Net".
    explicit TextCatalogue(const QString& room);

    /// In the user's language, else in English; empty for a key that nobody wrote.
    QString GetString(const QString& key) const { return texts_.translate(context_, key.toUtf8()); }

private:
    const QByteArray context_;
    QTranslator texts_;
};

}  // namespace TavuNet
