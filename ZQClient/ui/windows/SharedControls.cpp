/*
 * Makes a control from its name in a layout file by comparing names one after another, case
 * included. Each match gives a new object as a raw pointer, which nothing here keeps or deletes.
 */
#include "ZQClient/ui/windows/SharedControls.h"

#include "ZQClient/ui/windows/CardShapes.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/FlowBox.h"
#include "ZQClient/ui/windows/LoadingRing.h"
#include "ZQClient/ui/windows/QrCodeBox.h"
#include "ZQClient/ui/windows/WindowBox.h"

ui::Control* CreateSharedControl(const std::wstring& name)
{
    if (name == L"CardShapes")
        return new CCardShapes;
    if (name == L"FieldBox")
        return new CFieldBox;
    if (name == L"FlowBox")
        return new CFlowBox;
    if (name == L"LoadingRing")
        return new CLoadingRing;
    if (name == L"QrCodeBox")
        return new CQrCodeBox;
    if (name == L"WindowBox")
        return new CWindowBox;
    return nullptr;
}
