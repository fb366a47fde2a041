#pragma once

#include "SavedText.h"
#include "SavedValues.h"

#include <Net/Model/Document.h>

#include <QScopedValueRollback>
#include <QXmlStreamReader>

namespace TavuNet {

class SavedAny;

/// Writes an object as XML in the data-contract form, and reads it back. Each type lists its members once for both,
/// first those of its base class, then its own in alphabetical order:
///
///     void HubRow::Members(Saved& saved) {
///         saved("Tiles", tiles);
///         saved("Title", title);
///         for (const auto& tile : tiles) tile->row = this;
///     }
///
/// Members are simple values, other such objects, `std::optional` and `std::shared_ptr` of these, and lists; a list of
/// pairs is a map, and a `SavedAny` holds one of several types. Saved objects form a tree. Pointers back to an owner
/// are not saved but set again, as above; such an owner has to be held by a `std::shared_ptr`, since lists move their
/// entries. Objects that exist elsewhere (a server, a player) are saved as their identifiers.
///
/// Older and newer versions read each other's files: a member that is missing or invalid keeps its value, and unknown
/// ones are skipped. For that, reading may call `Members` more than once.
///
/// Large objects take a while, so use the thread pool.
class Saved {
public:
    template <class Object>
    static void Write(QIODevice& file, Object& object) {
        SavedText text(file, GetSavedTag<Object>());
        Saved(&text, nullptr).PutContent(object);
    }

    /// Fails with an `XmlException` when the file contains another type of object, or is incomplete.
    template <class Object>
    static void Read(QIODevice& file, Object& object) {
        QXmlStreamReader xml(&file);
        const std::string_view name = GetSavedTag<Object>().name;
        if (xml.readNextStartElement() && xml.name() != QLatin1StringView(name))
            throw XmlException(fmt::format("This is no {0}", name));
        Saved(nullptr, &xml).Take(object);
        while (!xml.atEnd()) xml.readNext();
        if (xml.hasError()) throw XmlException(xml.errorString().toStdString());
    }

    template <class Value>
    void operator()(std::string_view name, Value& value) {
        if (text_) return Put({space_, name}, value);
        if (!isAtMember_ || xml_->name() != QLatin1StringView(name)) return;
        Take(value);
        isAtMember_ = xml_->readNextStartElement();
        ++membersRead_;
    }

private:
    friend SavedAny;

    /// An object with members; a pair is one, too.
    template <class Value>
    static constexpr bool IsObject =
        requires(Value& value, Saved& saved) { value.Members(saved); } || requires(Value& value) { value.first; };
    template <class Value>
    static constexpr bool IsPointer = requires(Value& value) { value.operator*(); };  // std::optional as well
    template <class Value>
    static constexpr bool IsList = requires(Value& value) { value.emplace_back(); };
    template <class Value>
    static constexpr bool IsText =
        std::is_same_v<Value, QString> || std::is_same_v<Value, QByteArray> || std::is_same_v<Value, QUrl>;

    Saved(SavedText* text, QXmlStreamReader* xml) : text_(text), xml_(xml) {}

    template <class Object>
    void Visit(Object& object) {
        if constexpr (requires { object.first; }) {
            (*this)("Key", object.first);
            (*this)("Value", object.second);
        } else {
            object.Members(*this);
        }
    }

    static bool IsNull(const QString& text) { return text.isNull(); }
    static bool IsNull(const QUrl& address) { return address.isEmpty(); }
    static bool IsNull(const auto&) { return false; }

    template <class Value>
    void Put(SavedTag tag, Value& value) {
        if constexpr (std::is_same_v<Value, SavedAny>) {
            if (!value.value_) return text_->Nil(tag);
            text_->Open(tag, value.type_->tag());
            value.type_->put(*this, value.value_.get());
            text_->Close(tag);
        } else if constexpr (IsPointer<Value>) {
            if (value) Put(tag, *value);
            else text_->Nil(tag);
        } else if (IsNull(value)) {
            text_->Nil(tag);
        } else {
            text_->Open(tag);
            PutContent(value);
            text_->Close(tag);
        }
    }

    template <class Value>
    void PutContent(Value& value) {
        if constexpr (IsObject<Value>) {
            const QScopedValueRollback ofMembers(space_, GetSavedTag<Value>().space);
            Visit(value);
        } else if constexpr (IsList<Value>) {
            for (auto& entry : value) Put(GetSavedTag<typename Value::value_type>(), entry);
        } else {
            text_->Append(SavedValues::ToText(value));
        }
    }

    /// Reads the element that begins here. False when it is null or invalid.
    template <class Value>
    bool Take(Value& value) {
        if (xml_->attributes().hasAttribute(QLatin1StringView("i:nil"))) {
            xml_->skipCurrentElement();
            if constexpr (IsPointer<Value> || IsList<Value> || IsText<Value>) value = Value();
            return false;
        }
        if constexpr (std::is_same_v<Value, SavedAny>) {
            const QStringView type = xml_->attributes().value(QLatin1StringView("i:type"));
            value.type_ = Value::Find(type.mid(type.indexOf(':') + 1));
            if (value.type_) value.value_ = value.type_->take(*this);
            else xml_->skipCurrentElement();
            return value.value_ != nullptr;
        } else if constexpr (IsPointer<Value>) {
            Value taken;
            if constexpr (requires { taken.emplace(); }) taken.emplace();
            else taken = std::make_shared<typename Value::element_type>();
            if (!Take(*taken)) return false;
            value = std::move(taken);
        } else if constexpr (IsObject<Value>) {
            TakeMembers(value);
        } else if constexpr (IsList<Value>) {
            TakeEntries(value);
        } else {
            const auto parsed = SavedValues::Parse<Value>(xml_->readElementText(QXmlStreamReader::SkipChildElements));
            if (!parsed) return false;
            value = *parsed;
        }
        return true;
    }

    /// Each call of `Visit` reads the members as far as their order in the file is that of `Members`. For a file that
    /// this version wrote, one call is enough.
    template <class Object>
    void TakeMembers(Object& object) {
        isAtMember_ = xml_->readNextStartElement();
        do {
            const quint64 before = membersRead_;
            Visit(object);
            if (!isAtMember_ || membersRead_ != before) continue;
            xml_->skipCurrentElement();  // an unknown member
            isAtMember_ = xml_->readNextStartElement();
        } while (isAtMember_);
    }

    template <class List>
    void TakeEntries(List& list) {
        const SavedTag tag = GetSavedTag<typename List::value_type>();
        list.clear();
        while (xml_->readNextStartElement()) {
            if (xml_->name() != QLatin1StringView(tag.name)) xml_->skipCurrentElement();
            else if (!Take(list.emplace_back())) list.pop_back();
        }
    }

    SavedText* const text_;  ///< null while reading
    char space_ = 't';       ///< the namespace letter of the members being written

    QXmlStreamReader* const xml_;  ///< null while writing
    bool isAtMember_ = false;      ///< the reader is at the start of a member that was not read yet
    quint64 membersRead_ = 0;
};

}  // namespace TavuNet
