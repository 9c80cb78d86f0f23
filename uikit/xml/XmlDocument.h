#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace ui {

class XmlDocument;

// An element. Copy it freely; it is good while its document lives and is not loaded again. An invalid one answers every
// question with nothing.
class XmlNode {
public:
    XmlNode() = default;

    bool IsValid() const { return document_ != nullptr; }
    const wchar_t* GetName() const; // null for an invalid node
    XmlNode GetChild() const;
    XmlNode GetSibling() const;
    bool HasChildren() const;

    // Up to 64 attributes, in the order of the text; an empty text for an index without one.
    int GetAttributeCount() const;
    bool HasAttributes() const { return GetAttributeCount() > 0; }
    const wchar_t* GetAttributeName(int index) const;
    const wchar_t* GetAttributeValue(int index) const;
    // False, with the value unchanged, when there is no such attribute.
    bool GetAttributeValueByName(const std::wstring& name, std::wstring& value) const;

private:
    friend class XmlDocument;
    XmlNode(const XmlDocument* document, std::uint32_t index) : document_(document), index_(index) {}

    const XmlDocument* document_ = nullptr;
    std::uint32_t index_ = 0;
};

// Reads layouts and themes: elements and attributes in double quotes, without document types or CDATA. The text is
// read in one pass and rewritten in place, so that names and values lie ready inside it.
class XmlDocument {
public:
    enum class Encoding { Utf8, Utf16, Ansi };

    XmlDocument() = default;
    explicit XmlDocument(const std::wstring& text) { Load(text); }
    XmlDocument(const XmlDocument&) = delete;
    XmlDocument& operator=(const XmlDocument&) = delete;

    // Each replaces what was loaded before; after a failure there is nothing.
    bool Load(const std::wstring& text);
    bool LoadFromMem(const void* bytes, std::size_t count, Encoding encoding = Encoding::Utf8);
    bool LoadFromFile(const std::wstring& path, Encoding encoding = Encoding::Utf8); // relative: to the theme
    void Release();

    XmlNode GetRoot() const;
    // What was wrong with the last load, and the text from there on.
    const std::string& GetLastErrorMessage() const { return error_message_; }
    const std::wstring& GetLastErrorLocation() const { return error_location_; }

private:
    friend class XmlNode;
    class Parser;

    struct Attribute {
        std::uint32_t name = 0;
        std::uint32_t value = 0;
    };
    struct Element {
        std::uint32_t name = 0;
        std::uint32_t first_child = 0; // 0: none
        std::uint32_t next_sibling = 0;
        std::uint32_t first_attribute = 0;
        std::uint32_t attribute_count = 0;
    };

    bool Fail(const char* message, std::size_t position = std::wstring::npos);

    std::wstring text_;
    std::vector<Element> elements_; // the first one stands for the document
    std::vector<Attribute> attributes_;
    std::string error_message_;
    std::wstring error_location_;
};

} // namespace ui
