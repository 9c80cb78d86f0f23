/*
 * Holds one process-wide set of settings, theme names and parsed layouts, and finds resource files
 * whose names may be spelt in another letter case than on disk. Startup sets the theme folder and
 * the scale before it reads the theme's global.xml, and the language strings come last. The
 * getters and setters work on the single object behind Shared() without a lock, so threads must
 * not use them side by side. File lookups run from GetImageFullPath or FindFile down to folder
 * listings kept in memory. CreateBoxFromXml keeps a builder for each layout path that has worked,
 * so later trees come from the document already read.
 */
#include "uikit/core/UiResources.h"

#include <cctype>
#include <map>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>
#include <utility>

#include <glib.h>

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/XmlBuilder.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"
#include "uikit/render/Font.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/RenderFactory.h"

namespace ui::UiResources {

namespace {

struct Values {
    std::wstring resource_root;
    CreateControlCallback create_control;
    bool right_to_left = false;
    bool chinese = false;
    bool ui_automation = false;
    std::map<std::wstring, std::wstring> classes;
    std::unordered_map<std::wstring, std::uint32_t> text_colors;
    std::wstring default_text_color = L"textdefaultcolor";
    std::wstring default_disabled_color = L"textdefaultdisablecolor";
    std::uint32_t link_color = 0xFF0000FF;
    std::uint32_t link_hover_color = 0xFFD3215F;
    std::uint32_t selected_bk_color = 0xFFBAE4FF;
    std::map<std::wstring, std::unique_ptr<XmlBuilder>> builders;
};

// Built at the first call, so a setter that runs before Startup, such as SetRightToLeft, already
// finds the defaults in place.
Values& Shared()
{
    static Values values;
    return values;
}

std::string LowerCase(std::string text)
{
    // std::tolower is undefined for negative values, which a plain char may give for bytes above
    // 127; hence the cast to unsigned char.
    for (char& character : text)
        character = static_cast<char>(std::tolower(static_cast<unsigned char>(character)));
    return text;
}

// The names in a folder, by their small letters. Read again only when the folder has changed.
const std::map<std::string, std::string>& NamesIn(const std::string& folder)
{
    struct Listing {
        timespec changed{};
        std::map<std::string, std::string> names;
    };
    static std::unordered_map<std::string, Listing> listings;

    // A new folder gets an empty listing with a zero time, which then differs from the folder's
    // own. References into an unordered_map survive a rehash, so the returned map stays valid
    // while other folders are added.
    Listing& listing = listings[folder];
    struct stat status {};
    if (stat(folder.c_str(), &status) != 0) {
        // A folder that has gone loses its names and its time, so it is read afresh if it comes
        // back.
        listing = {};
        return listing.names;
    }
    const bool same =
        status.st_mtim.tv_sec == listing.changed.tv_sec && status.st_mtim.tv_nsec == listing.changed.tv_nsec;
    if (same)
        return listing.names;
    listing = {status.st_mtim, {}};
    if (GDir* names = g_dir_open(folder.c_str(), 0, nullptr)) {
        // emplace keeps the first entry of a key: of Logo.png and logo.png in one folder, the one
        // listed first answers for both.
        while (const char* name = g_dir_read_name(names))
            listing.names.emplace(LowerCase(name), name);
        g_dir_close(names);
    }
    return listing.names;
}

// Corrects the path from the left by recursion. For "/usr/Share/A.PNG" with "/usr/share/a.png" on
// disk, the calls go up to "/usr", which exists; its listing turns "Share" into "share", and the
// listing of "/usr/share" then gives "a.png". On failure the path stays as it was, since only a
// copy of the folder part is changed on the way.
bool FindIgnoringCase(std::string& path)
{
    if (access(path.c_str(), F_OK) == 0)
        return true;
    const std::size_t slash = path.rfind('/');
    // Ends the recursion. An entry directly below "/", a name without a slash and a path that ends
    // in one must match exactly.
    if (slash == std::string::npos || slash == 0 || slash + 1 == path.size())
        return false;
    std::string folder = path.substr(0, slash);
    if (!FindIgnoringCase(folder))
        return false;
    const auto& names = NamesIn(folder);
    const auto found = names.find(LowerCase(path.substr(slash + 1)));
    if (found == names.end())
        return false;
    path = folder + "/" + found->second;
    return true;
}

} // namespace

void Startup(const std::wstring& resources_folder, const CreateControlCallback& create_control, bool adapt_to_dpi,
             const std::wstring& theme_folder, const std::wstring& language_folder)
{
    GetTextContext(); // the fonts are looked for on a thread of their own from now on
    Values& values = Shared();
    // Has to be set before global.xml is read below, as GetResourcePath gives out this value. The
    // closing slash lets callers append a file name directly.
    values.resource_root = TextUtil::NormalizeFilePath(resources_folder + theme_folder);
    if (!values.resource_root.empty() && values.resource_root.back() != L'/')
        values.resource_root += L'/';
    values.create_control = create_control;
    if (adapt_to_dpi) {
        DpiScaler* scaler = DpiScaler::Instance();
        scaler->EnableAdaptation();
        scaler->SetScaleFromDpi(scaler->GetMainMonitorDpi());
    }

    // Only the effects of reading the theme are wanted; the tree of controls that Create may
    // return is deleted at once.
    Window settings_target; // takes nothing itself: the theme's settings are everybody's
    delete XmlBuilder().Create(L"global.xml", {}, &settings_target);

    values.chinese = language_folder.find(L"zh_CN") != std::wstring::npos;
    LangStrings::Instance()->LoadFromFile(
        TextUtil::NormalizeFilePath(resources_folder + language_folder + L"/gdstrings.ini"));
}

void Shutdown()
{
    // Failed windows go first, because their destructors still delete whole trees of controls; the
    // layouts and fonts follow.
    Window::DeleteFailedWindows();
    Shared().builders.clear();
    RemoveAllFonts();
}

void SetUIAutomationEnabled(bool enabled)
{
    // Switching off only clears the flag; what AccessibilityBridge::Start began is not stopped
    // here.
    Shared().ui_automation = enabled;
    if (enabled)
        AccessibilityBridge::Start();
}

bool IsUIAutomationEnabled()
{
    return Shared().ui_automation;
}

void SetRightToLeft(bool right_to_left)
{
    Shared().right_to_left = right_to_left;
}

bool IsRightToLeft()
{
    return Shared().right_to_left;
}

bool IsChinese()
{
    return Shared().chinese;
}

const std::wstring& GetResourcePath()
{
    return Shared().resource_root;
}

std::wstring GetImageFullPath(const std::wstring& path, const std::wstring& window_folder)
{
    if (path.starts_with(L'/'))
        return path;
    // The window's own folder wins over the theme's, so a window can replace a shared picture by
    // one of the same name.
    const std::wstring own = GetResourcePath() + window_folder + path;
    if (!FindImageFile(own).empty())
        return own;
    std::wstring shared = GetResourcePath() + path;
    // The result is ignored on purpose of the return type: when nothing is found, the caller still
    // gets the normalized path in the theme's folder.
    FindFile(shared);
    return shared;
}

bool FindFile(std::wstring& path)
{
    // The separators are put right even when the search then fails, so the caller's path may
    // change although the answer is false.
    path = TextUtil::NormalizeFilePath(path);
    std::string found = TextUtil::UnicodeToMBCS(path);
    const std::string asked = found;
    if (!FindIgnoringCase(found))
        return false;
    // An exact match, the usual case, saves the conversion back.
    if (found != asked)
        path = TextUtil::MBCSToUnicode(found);
    return true;
}

std::unique_ptr<IRenderContext> CreateRenderContext()
{
    return RenderFactory_Cairo().CreateRenderContext();
}

void AddClass(const std::wstring& name, const std::wstring& attributes)
{
    Shared().classes[name] = attributes;
}

std::wstring GetClassAttributes(const std::wstring& name)
{
    const auto found = Shared().classes.find(name);
    return found == Shared().classes.end() ? std::wstring() : found->second;
}

void AddTextColor(const std::wstring& name, const std::wstring& value)
{
    // substr(1) drops the "#", so "#FF102030" is passed on as "FF102030". An empty value becomes
    // 0, the same answer that GetTextColor gives for an unknown name.
    Shared().text_colors[name] = value.empty() ? 0 : TextUtil::ToHex(value.substr(1));
}

std::uint32_t GetTextColor(const std::wstring& name)
{
    const auto found = Shared().text_colors.find(name);
    return found == Shared().text_colors.end() ? 0 : found->second;
}

const std::wstring& GetDefaultTextColor()
{
    return Shared().default_text_color;
}

void SetDefaultTextColor(const std::wstring& name)
{
    Shared().default_text_color = name;
}

const std::wstring& GetDefaultDisabledColor()
{
    return Shared().default_disabled_color;
}

void SetDefaultDisabledColor(const std::wstring& name)
{
    Shared().default_disabled_color = name;
}

void SetDefaultLinkFontColor(std::uint32_t color)
{
    Shared().link_color = color;
}

void SetDefaultLinkHoverFontColor(std::uint32_t color)
{
    Shared().link_hover_color = color;
}

void SetDefaultSelectedBkColor(std::uint32_t color)
{
    Shared().selected_bk_color = color;
}

std::uint32_t GetDefaultLinkFontColor()
{
    return Shared().link_color;
}

std::uint32_t GetDefaultLinkHoverFontColor()
{
    return Shared().link_hover_color;
}

std::uint32_t GetDefaultSelectedBkColor()
{
    return Shared().selected_bk_color;
}

Control* CreateControlByCallback(const std::wstring& name)
{
    // Calling an empty std::function would throw, so without a callback the answer is null.
    return Shared().create_control ? Shared().create_control(name) : nullptr;
}

Box* CreateBoxFromXml(const std::wstring& layout_path, CreateControlCallback create_control)
{
    // The key is the path as given: two spellings of one file are read and kept separately.
    auto& builders = Shared().builders;
    const auto known = builders.find(layout_path);
    std::unique_ptr<XmlBuilder> fresh;
    if (known == builders.end())
        fresh = std::make_unique<XmlBuilder>();
    Control* control = fresh ? fresh->Create(layout_path, std::move(create_control))
                             : known->second->CreateFromDocument(std::move(create_control));
    // A layout whose outermost element is not a Box is deleted and gives null. Its builder is
    // dropped too, so the file is read again at the next request; only a layout that worked is
    // kept.
    auto* box = dynamic_cast<Box*>(control);
    if (!box)
        delete control;
    else if (fresh)
        builders[layout_path] = std::move(fresh);
    return box;
}

} // namespace ui::UiResources
