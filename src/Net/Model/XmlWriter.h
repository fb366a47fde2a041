#pragma once

#include "PropertyContainer.h"

namespace TavuNet {

/// Writes XML as servers and players expect it from us: UTF-8, indented, a line for each tag, without a declaration.
///
///     XmlWriter writer;
///     writer.Start("Response");
///     writer.Attribute("code", "1001");
///     writer.End();
class XmlWriter {
public:
    void Start(std::string_view element);
    /// Call it directly after `Start`. Fails with an `XmlException` for a text that XML cannot hold.
    void Attribute(std::string_view name, std::string_view value);
    /// Writes all attributes except "libraryType", which we add for our own use, and "accessToken", which nobody else
    /// may learn.
    void Attributes(const PropertyContainer& properties);
    void End();

    /// Writes an element without children.
    void Element(std::string_view name, const PropertyContainer& properties);

    const QByteArray& Text() const { return text_; }

    /// A position in the text, to discard what was written after it:
    ///
    ///     const auto before = writer.CurrentPosition();
    ///     writer.DiscardAfter(before);
    struct Position {
        qsizetype length;
        std::size_t depth;
        bool isTagOpen;
    };
    Position CurrentPosition() const { return {text_.size(), open_.size(), isTagOpen_}; }
    void DiscardAfter(const Position& position);

private:
    void CloseTag();
    void BeginLine();

    QByteArray text_;
    std::vector<std::string> open_;  ///< the elements that have not ended
    bool isTagOpen_ = false;         ///< the last `Start` still takes attributes
};

}  // namespace TavuNet
