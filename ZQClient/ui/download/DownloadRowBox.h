#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

// What the rows of the two download lists share: a ground named "root" that lights up under the mouse, a poster, and
// the way they write sizes and titles.
class CDownloadRowBox : public CCustomBaseBox {
public:
    static std::wstring FormatSize(std::int64_t bytes);                 // "12.50M"
    static std::wstring FormatTitle(const channel::DownloadTask& task); // with its episode

protected:
    bool BuildRow(const std::wstring& file, int height, std::initializer_list<SkinPart> parts);
    void HandlePosterImage(const std::string& url);

private:
    CWantedPicture wanted_poster_;
};
