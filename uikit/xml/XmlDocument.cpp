#include "uikit/xml/XmlDocument.h"

#include <algorithm>
#include <cwctype>
#include <filesystem>
#include <fstream>
#include <string_view>

#include <glib.h>

#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"

namespace ui {

namespace {

constexpr std::uintmax_t kMaxFileSize = 4 * 1024 * 1024;
constexpr std::size_t kMaxDepth = 256; // whoever walks the elements does so by recursion
constexpr std::uint32_t kMaxAttributes = 64;
constexpr std::size_t kLocationLength = 49;

struct Entity {
    std::wstring_view name;
    wchar_t character;
};
constexpr Entity kEntities[] = {
    {L"&amp;", L'&'}, {L"&lt;", L'<'}, {L"&gt;", L'>'}, {L"&quot;", L'"'}, {L"&apos;", L'\''},
};

bool IsSpace(wchar_t character)
{
    return character >= 1 && character <= 32;
}

bool IsNameCharacter(wchar_t character)
{
    return character == L'_' || character == L':' || g_unichar_isalnum(static_cast<gunichar>(character));
}

// One element for each code point; a half pair becomes U+FFFD.
std::wstring FromUtf16(const unsigned char* bytes, std::size_t count, bool big_endian)
{
    std::wstring text;
    for (std::size_t i = 0; i + 1 < count; i += 2) {
        const wchar_t unit = big_endian ? bytes[i] << 8 | bytes[i + 1] : bytes[i + 1] << 8 | bytes[i];
        const bool low = unit >= 0xDC00 && unit < 0xE000;
        if (low && !text.empty() && text.back() >= 0xD800 && text.back() < 0xDC00)
            text.back() = 0x10000 + ((text.back() - 0xD800) << 10) + (unit - 0xDC00);
        else
            text.push_back(low ? 0xFFFD : unit);
    }
    std::replace_if(
        text.begin(), text.end(), [](wchar_t c) { return c >= 0xD800 && c < 0xDC00; }, wchar_t(0xFFFD));
    return text;
}

} // namespace

const wchar_t* XmlNode::GetName() const
{
    return document_ ? document_->text_.data() + document_->elements_[index_].name : nullptr;
}

XmlNode XmlNode::GetChild() const
{
    return HasChildren() ? XmlNode(document_, document_->elements_[index_].first_child) : XmlNode();
}

XmlNode XmlNode::GetSibling() const
{
    if (!document_ || document_->elements_[index_].next_sibling == 0)
        return {};
    return {document_, document_->elements_[index_].next_sibling};
}

bool XmlNode::HasChildren() const
{
    return document_ && document_->elements_[index_].first_child != 0;
}

int XmlNode::GetAttributeCount() const
{
    return document_ ? static_cast<int>(document_->elements_[index_].attribute_count) : 0;
}

const wchar_t* XmlNode::GetAttributeName(int index) const
{
    if (!document_)
        return nullptr;
    if (index < 0 || index >= GetAttributeCount())
        return L"";
    return document_->text_.data() + document_->attributes_[document_->elements_[index_].first_attribute + index].name;
}

const wchar_t* XmlNode::GetAttributeValue(int index) const
{
    if (!document_)
        return nullptr;
    if (index < 0 || index >= GetAttributeCount())
        return L"";
    return document_->text_.data() + document_->attributes_[document_->elements_[index_].first_attribute + index].value;
}

bool XmlNode::GetAttributeValueByName(const std::wstring& name, std::wstring& value) const
{
    for (int i = 0; i < GetAttributeCount(); ++i) {
        if (name == GetAttributeName(i)) {
            value = GetAttributeValue(i);
            return true;
        }
    }
    return false;
}

// One pass over the document's text. An error is noted once and stops everything.
class XmlDocument::Parser {
public:
    explicit Parser(XmlDocument& document) : document_(document), text_(document.text_) {}

    bool Run()
    {
        levels_.push_back({});
        while (!finished_ && !error_)
            ReadNext();
        if (error_)
            document_.Fail(error_, at_);
        return !error_;
    }

private:
    struct Level {
        std::uint32_t parent = 0; // the element whose children are read; 0: the document
        std::uint32_t last = 0;   // its latest child
        std::size_t parent_name_length = 0;
    };

    bool AtEnd() const { return at_ >= text_.size(); }
    bool Follows(std::wstring_view what) const { return std::wstring_view(text_).substr(at_, what.size()) == what; }
    void SkipSpaces()
    {
        while (!AtEnd() && IsSpace(text_[at_]))
            ++at_;
    }
    void SkipName()
    {
        while (!AtEnd() && IsNameCharacter(text_[at_]))
            ++at_;
    }
    void SkipBehind(std::wstring_view end, std::size_t from)
    {
        const std::size_t found = text_.find(end, from);
        at_ = found == std::wstring::npos ? text_.size() : found + end.size();
    }

    // The end of the text closes the first element and its direct children; deeper ones need their end tags.
    void EndOfText(const char* message)
    {
        finished_ = levels_.back().parent <= 1;
        if (!finished_)
            error_ = message;
    }

    void ReadNext()
    {
        SkipSpaces();
        if (AtEnd())
            return EndOfText("Expected start tag");
        if (text_[at_] != L'<')
            return void(error_ = "Expected start tag");
        if (Follows(L"</"))
            return ReadEndTag();
        ++at_;
        SkipSpaces();
        if (Follows(L"!"))
            return SkipComment();
        if (Follows(L"?"))
            return SkipBehind(L"?>", at_);
        ReadElement();
    }

    void SkipComment()
    {
        constexpr std::wstring_view kBegin = L"!--";
        if (Follows(kBegin) && text_.find(L"-->", at_ + kBegin.size()) != std::wstring::npos)
            return SkipBehind(L"-->", at_ + kBegin.size());
        SkipBehind(L"->", at_);
    }

    void ReadElement()
    {
        const std::uint32_t element = AddElement();
        const std::size_t name = at_;
        SkipName();
        const std::size_t name_end = at_;
        if (AtEnd())
            return void(error_ = "Error parsing element name");
        if (!ReadAttributes(element))
            return;

        const bool empty = Follows(L"/>");
        if (!empty && !Follows(L">"))
            return void(error_ = "Expected start-tag closing");
        at_ += empty ? 2 : 1;
        text_[name_end] = 0;
        if (empty)
            return;

        at_ = std::min(text_.find(L'<', at_), text_.size());
        if (AtEnd())
            return EndOfText("Expected end-tag start");
        if (levels_.size() == kMaxDepth)
            return void(error_ = "Nested too deeply");
        levels_.push_back({element, 0, name_end - name});
    }

    std::uint32_t AddElement()
    {
        Level& level = levels_.back();
        const auto element = static_cast<std::uint32_t>(document_.elements_.size());
        document_.elements_.push_back({.name = static_cast<std::uint32_t>(at_),
                                       .first_attribute = static_cast<std::uint32_t>(document_.attributes_.size())});
        if (level.last != 0)
            document_.elements_[level.last].next_sibling = element;
        else if (level.parent != 0)
            document_.elements_[level.parent].first_child = element;
        level.last = element;
        return element;
    }

    bool ReadAttributes(std::uint32_t element)
    {
        for (;;) {
            SkipSpaces();
            if (AtEnd() || text_[at_] == L'>' || text_[at_] == L'/')
                return true;
            const std::size_t name = at_;
            SkipName();
            const std::size_t name_end = at_;
            SkipSpaces();
            if (!Follows(L"="))
                return error_ = "Error while parsing attributes", false;
            ++at_;
            SkipSpaces();
            if (!Follows(L"\""))
                return error_ = "Expected attribute value", false;
            const std::size_t value = ++at_;
            if (!ReadValue())
                return error_ = "Error while parsing attribute string", false;
            text_[name_end] = 0;
            if (document_.elements_[element].attribute_count == kMaxAttributes)
                continue;
            document_.attributes_.push_back({static_cast<std::uint32_t>(name), static_cast<std::uint32_t>(value)});
            ++document_.elements_[element].attribute_count;
        }
    }

    const Entity* FindEntity() const
    {
        const auto found = std::find_if(std::begin(kEntities), std::end(kEntities),
                                        [this](const Entity& entity) { return Follows(entity.name); });
        return found == std::end(kEntities) ? nullptr : found;
    }

    // Up to the closing quote. Replaced entities only make the text shorter, so it is rewritten where it stands.
    bool ReadValue()
    {
        std::size_t write = at_;
        for (; !AtEnd() && text_[at_] != L'"'; ++write) {
            const Entity* entity = text_[at_] == L'&' ? FindEntity() : nullptr;
            text_[write] = entity ? entity->character : text_[at_];
            at_ += entity ? entity->name.size() : 1;
        }
        if (AtEnd())
            return false;
        text_[write] = 0;
        ++at_;
        return true;
    }

    void ReadEndTag()
    {
        const Level level = levels_.back();
        if (level.parent == 0)
            return void(finished_ = true);
        const std::size_t start = at_;
        at_ += 2;
        SkipSpaces();
        const std::wstring_view name(text_.data() + document_.elements_[level.parent].name, level.parent_name_length);
        const bool matches = Follows(name);
        at_ += name.size();
        SkipSpaces();
        if (!matches || !Follows(L">")) {
            at_ = start;
            error_ = "Unmatched closing tag";
            return;
        }
        ++at_;
        levels_.pop_back();
    }

    XmlDocument& document_;
    std::wstring& text_;
    std::size_t at_ = 0;
    std::vector<Level> levels_;
    const char* error_ = nullptr;
    bool finished_ = false;
};

bool XmlDocument::Load(const std::wstring& text)
{
    Release();
    text_ = text.c_str(); // up to the first zero
    elements_.emplace_back();
    return Parser(*this).Run();
}

bool XmlDocument::LoadFromMem(const void* bytes, std::size_t count, Encoding encoding)
{
    const auto* data = static_cast<const unsigned char*>(bytes);
    const std::string_view text(static_cast<const char*>(bytes), count);
    if (encoding != Encoding::Utf16) {
        const bool has_mark = encoding == Encoding::Utf8 && text.starts_with("\xEF\xBB\xBF");
        return Load(TextUtil::MBCSToUnicode(text.substr(has_mark ? 3 : 0)));
    }
    const bool big_endian = text.starts_with("\xFE\xFF");
    if (!big_endian && !text.starts_with("\xFF\xFE"))
        return Fail("Expected byte-order mark");
    return Load(FromUtf16(data + 2, count - 2, big_endian));
}

bool XmlDocument::LoadFromFile(const std::wstring& path, Encoding encoding)
{
    std::wstring found = TextUtil::NormalizeFilePath(path);
    if (!found.starts_with(L'/'))
        found = UiResources::GetResourcePath() + found;
    UiResources::FindFile(found);
    const std::filesystem::path file = TextUtil::UnicodeToMBCS(found);

    std::error_code error;
    std::ifstream stream(file, std::ios::binary);
    const std::uintmax_t size = std::filesystem::file_size(file, error);
    if (!stream || error)
        return Fail("Error opening file");
    if (size == 0)
        return Fail("File is empty");
    if (size > kMaxFileSize)
        return Fail("File too large");
    std::string bytes(size, 0);
    if (!stream.read(bytes.data(), static_cast<std::streamsize>(size)))
        return Fail("Could not read file");
    return LoadFromMem(bytes.data(), bytes.size(), encoding);
}

bool XmlDocument::Fail(const char* message, std::size_t position)
{
    const std::wstring location = position < text_.size() ? text_.substr(position, kLocationLength) : std::wstring();
    Release();
    error_message_ = message;
    error_location_ = location;
    return false;
}

void XmlDocument::Release()
{
    text_.clear();
    elements_.clear();
    attributes_.clear();
    error_message_.clear();
    error_location_.clear();
}

XmlNode XmlDocument::GetRoot() const
{
    return elements_.size() > 1 ? XmlNode(this, 1) : XmlNode();
}

} // namespace ui
