#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "ZQClient/core/PlayRecord.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/Box.h"
#include "uikit/core/UiResources.h"

// The base of every card and of every row of cards: an ...AlbumBox is one card, a ...CardBox several. Its content comes
// from a layout file, built when the box first stands in a window; until then its data operations do nothing. It also
// knows where it was shown, for usage events: a page tells its rows, and a row its cards.
class CCustomBaseBox : public ui::Box {
public:
    CCustomBaseBox();

    void Init() override;
    virtual bool CustomInit() { return true; } // again at the next Init when it fails
    bool IsBuilt() const { return is_built_; }

    // ---- What a page asks of its boxes, whatever they are
    virtual void LoadVisibleImages() {} // the row has come into view
    virtual void ResetContent() { SetSourceLocation(0); }
    virtual void AdjustToScreen(int /*width*/, int /*height*/) {} // of the main window
    virtual void Clear();                                         // before it is used again
    virtual void SetItemSize(ui::CSize /*size*/) {}
    virtual void SetCardSize(ui::CSize /*size*/) {}
    virtual void ReportExposure() {}
    virtual void ShowRankInfo(bool /*show*/) {}
    virtual bool HasRankInfo() const { return false; }
    void ShowLeaving(bool leaving); // the viewer has deleted it, and the service is asked

    // ---- Where it is shown. A channel and a section may have a prefix, mostly their number.
    void SetSourcePage(const std::string& page) { source_.page = page; }
    void SetSourceChannel(const std::string& channel) { source_.channel = channel; }
    void SetSourceChannelPrefix(const std::string& prefix) { source_.channelPrefix = prefix; }
    void SetSourceSection(const std::string& section) { source_.section = section; }
    void SetSourceSectionPrefix(const std::string& prefix) { source_.sectionPrefix = prefix; }
    void SetSourceGroup(const std::string& group) { source_group_ = group; }
    void SetSourceLocation(int index) { source_location_ = index; } // in its row or list
    void CopyContext(const CCustomBaseBox& from);
    template <class Card>
    Card* WithContext(Card* card) const // a new one for this row
    {
        card->CopyContext(*this);
        return card;
    }

    PlaySourceInfo GetSource(const std::wstring& title = {}) const;
    int GetSourceLocation() const { return source_location_; }

protected:
    // Builds the layout file and finds its controls. Without one that is required the box stays empty. Elements that
    // the toolkit does not know are made by `create`, or else by the window.
    bool BuildSkin(const std::wstring& file, std::initializer_list<SkinPart> parts,
                   ui::CreateControlCallback create = {});

    bool is_exposure_reported_ = false;

private:
    bool is_built_ = false;
    PlaySourceInfo source_; // without a title
    std::string source_group_;
    int source_location_ = 0;
};
