/*
 * A check box whose state belongs to the service: it asks whether the viewer has collected a
 * content, and a click asks the service to change that. Questions about the state wait in one
 * queue shared by all boxes, while changes are sent at once. ShowState puts the outcome of either
 * on the screen. Answers may come after the box has been given other content, so questions can be
 * cancelled and changes carry the id they were made for.
 */
#include "ZQClient/ui/cards/CollectCheckBox.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/window/Window.h"
#include "uikit/core/TextUtil.h"
#include "uikit/render/RenderContext.h"

namespace {

constexpr int kIconSize = 24;
constexpr int kIconRoom = 28; // with the gap to the caption

// Beside a film stand a dozen hearts, which all ask after a sign-in. They go one by one: whatever the viewer does next
// would wait behind all of them.
std::deque<std::function<void()>> questions; // the first one is with the service

void AskFirst()
{
    // Questions whose box is gone or which were cancelled are skipped here. This runs only while
    // no question is with the service, so the one at the front in OnAnswered is the one that was
    // answered.
    while (!questions.empty() && nbase::IsExpired(questions.front()))
        questions.pop_front();
    if (!questions.empty())
        questions.front()();
}

void OnAnswered()
{
    questions.pop_front();
    AskFirst();
}

} // namespace

BaseCollectCheckBox::BaseCollectCheckBox(bool restyle_after_change) : restyles_(restyle_after_change)
{
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.IsOtherViewer())
            RefreshCollectState();
    });
}

// ---- State

void BaseCollectCheckBox::SetCollectState(const std::string& content_id, int category, bool selected)
{
    // The caller knows the state, so an answer still on its way must not overwrite it.
    question_.Cancel();
    content_id_ = content_id;
    category_ = category;
    if (!HasContent() || GetViewer().userId == 0)
        return SetVisible(false);
    SetVisible(true);
    ShowState(selected);
}

void BaseCollectCheckBox::ShowState(bool selected)
{
    // The base class is called by name because Selected of this class handles the click and would
    // send a request.
    ui::CheckBox::Selected(selected, true);
    // A box that returns to a content whose change is still unanswered stays disabled, so that a
    // second click cannot send another request.
    SetEnabled(content_id_ != changing_id_);
    if (restyles_)
        UpdateStyle();
}

void BaseCollectCheckBox::RefreshCollectState()
{
    question_.Cancel();
    if (!HasContent())
        return;
    if (GetViewer().userId == 0)
        return SetVisible(false);
    SetEnabled(false);
    questions.push_back(question_.ToWeakCallback([this] {
        // Only show is bound to the question. The callback around it runs even if the box is gone
        // or the question was cancelled, because OnAnswered must be called for each answer;
        // otherwise the queue would stop for all boxes.
        const CDataCenter::AnswerCallback show =
            question_.ToWeakCallback([this](const std::string& answer) { OnIsCollectedResponse(answer); });
        CDataCenter::GetInstance().RequestIsFavorites(GetViewerToken(), {content_id_, category_, GetViewer().userId},
                                                      [show](const std::string& answer) {
                                                          show(answer);
                                                          OnAnswered();
                                                      });
    }));
    // More than one entry means that another question is with the service, and OnAnswered will get
    // to this one.
    if (questions.size() == 1)
        AskFirst();
}

// ---- Clicks

void BaseCollectCheckBox::Selected(bool, bool)
{
    // A click does not switch the box itself. The new state shows only when the service has
    // confirmed it, and until then the box is disabled.
    if (GetViewer().userId == 0)
        return OpenLogin();
    SetEnabled(false);
    changing_id_ = content_id_;
    const std::string token = GetViewerToken();
    const channel::CollectKey key{content_id_, category_};
    const bool collect = !IsSelected();
    // The id and the wanted state are copied, since content_id_ may have changed by the time the
    // answer comes.
    const CDataCenter::AnswerCallback on_answer = ToWeakCallback(
        [this, id = content_id_, collect](const std::string& answer) { OnChangeResponse(answer, id, collect); });
    if (collect)
        CDataCenter::GetInstance().RequestFavoritesAdd(token, key, on_answer);
    else
        CDataCenter::GetInstance().RequestFavoritesDelete(token, {{key}}, on_answer);
    CEventBus::Instance().NotifyNumber(EVENT_ID_FAVOURITE_CHANGED, 0);
}

void BaseCollectCheckBox::OpenLogin()
{
    ui::Window* parent = GetWindow();
    if (CLoginInterface* login = GetLoginInterface())
        login->Login(parent ? parent->GetHWND() : nullptr, dynamic_cast<CModalParentWindow*>(parent));
}

// ---- Answers

void BaseCollectCheckBox::OnChangeResponse(const std::string& answer, const std::string& content_id, bool collected)
{
    // A change for another content may have been started since, and its mark must stay.
    if (changing_id_ == content_id)
        changing_id_.clear();
    // The box now shows something else, so this answer must not touch its state or raise a
    // message.
    if (content_id_ != content_id)
        return;
    const bool changed = channel::collect_parser::CollectAddDelIsSuccess(answer);
    // After a failure the old state is shown again, which also enables the box for another try.
    ShowState(changed ? collected : IsSelected());
    if (GetWindow() && platform::IsWindow(GetWindow()->GetHWND()))
        CToastWindow::Show(GetWindow()->GetHWND(), !changed    ? L"STRID_LOGIN_ERROR_STH_FAILED"
                                                   : collected ? L"STRID_COLLECT_SUCCESS"
                                                               : L"STRID_UNCOLLECT_SUCCESS");
    if (changed)
        AfterCollectChanged(collected);
}

void BaseCollectCheckBox::OnIsCollectedResponse(const std::string& answer)
{
    const bool is_known = data::WorthOf(answer) == data::Worth::Good;
    SetVisible(true);
    // Without a usable answer the box keeps its former state, but it is visible and enabled again
    // in either case.
    ShowState(is_known ? channel::collect_parser::IsCollected(answer) : IsSelected());
    // IsSelected already gives the state just shown. Derived boxes thus learn of a state that was
    // asked for as well as of one that was clicked.
    if (is_known)
        AfterCollectChanged(IsSelected());
}

// ---- Looks

void MainFrameCollectCheckBox::SetPos(ui::UiRect rect)
{
    const ui::CSize before = GetPos().GetSize();
    BaseCollectCheckBox::SetPos(rect);
    // The icon's place depends on the size alone, so a mere move needs no new style.
    if (before != GetPos().GetSize())
        UpdateStyle();
}

// Icon and caption stand in the middle together.
void MainFrameCollectCheckBox::UpdateStyle()
{
    const std::wstring caption = TextOf(IsSelected() ? L"STRID_COLLECTED" : L"STRID_COLLECT");
    SetText(caption);
    const ui::CSize size = GetPos().GetSize();
    // Before the first layout only the caption can be set; SetPos calls this again once there is a
    // size.
    if (size.cx <= 0 || size.cy <= 0)
        return;
    const int needed = GetRenderContext().MeasureText(caption, GetFont(), ui::DT_SINGLELINE).GetWidth() + kIconRoom;
    // In a box 120 by 40 with a caption 60 wide, 88 are needed, so the icon stands at x = 16 and y
    // = 8. If the caption is too wide, x stays 0.
    const int x = std::max(size.cx - needed, 0) / 2;
    const int y = (size.cy - kIconSize) / 2;
    // Begins with the end of the file name and its closing quote, which the three attributes below
    // open.
    const std::wstring place = ui::TextUtil::Printf(L".png' dest='%d,%d,%d,%d'", x, y, x + kIconSize, y + kIconSize);
    SetAttribute(L"textpadding", L"28,0,0,0");
    SetAttribute(L"forenormalimage", L"file='public/checkbox/ic_collect_normal" + place);
    SetAttribute(L"forehotimage", L"file='public/checkbox/ic_collect_hot" + place);
    SetAttribute(L"selectedforenormalimage", L"file='public/checkbox/ic_collect_selected" + place);
    Invalidate();
}

void RecommendCollectCheckBox::AfterCollectChanged(bool collected)
{
    // Passes the state on to the player's list of similar albums, if there is a player and the box
    // has a content.
    CPlayerInterface* player = GetPlayerInterface();
    if (player && !GetContentId().empty())
        player->SetSimilarAlbumCollected(GetContentId(), collected);
}
