#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace ui {

class Box;
class Control;
class IRenderContext;

// Makes the control for an element name that the toolkit does not know; the caller owns it.
using CreateControlCallback = std::function<Control*(const std::wstring&)>;

// What all windows of the process share. Fonts and pictures belong to it too: uikit/render/.
namespace UiResources {

// Once, before the first window. The paths as the program keeps them, for example ".../resources/", "themes/default",
// "lang/en_US".
void Startup(const std::wstring& resources_folder, const CreateControlCallback& create_control, bool adapt_to_dpi,
             const std::wstring& theme_folder, const std::wstring& language_folder);
// Once, after the last window.
void Shutdown();

// While it is on, windows answer assistive programs.
void SetUIAutomationEnabled(bool enabled);
bool IsUIAutomationEnabled();

// Which way the interface runs; set before the toolkit starts.
void SetRightToLeft(bool right_to_left);
bool IsRightToLeft();
bool IsChinese();

// The theme's folder; ends in "/".
const std::wstring& GetResourcePath();
// A file of the window's own folder when it is there, else of the theme's.
std::wstring GetImageFullPath(const std::wstring& path, const std::wstring& window_folder);
// Finds a file whatever the letter case and the separators of its name; path becomes its real name. Cheap enough to be
// asked while painting.
bool FindFile(std::wstring& path);

std::unique_ptr<IRenderContext> CreateRenderContext();

// Named lists of attributes, and colours (0 when there is none of that name).
void AddClass(const std::wstring& name, const std::wstring& attributes);
std::wstring GetClassAttributes(const std::wstring& name);
void AddTextColor(const std::wstring& name, const std::wstring& value); // "#AARRGGBB"
std::uint32_t GetTextColor(const std::wstring& name);

// Names of colours
const std::wstring& GetDefaultTextColor();
void SetDefaultTextColor(const std::wstring& name);
const std::wstring& GetDefaultDisabledColor();
void SetDefaultDisabledColor(const std::wstring& name);
void SetDefaultLinkFontColor(std::uint32_t color);
void SetDefaultLinkHoverFontColor(std::uint32_t color);
void SetDefaultSelectedBkColor(std::uint32_t color);
std::uint32_t GetDefaultLinkFontColor();
std::uint32_t GetDefaultLinkHoverFontColor();
std::uint32_t GetDefaultSelectedBkColor();

Control* CreateControlByCallback(const std::wstring& name);
// A new tree of controls that belongs to the caller. A layout file is read once.
Box* CreateBoxFromXml(const std::wstring& layout_path, CreateControlCallback create_control);

} // namespace UiResources

} // namespace ui
