#include "ZQClient/frame/browse/PagedList.h"

#include <memory>

#include "platform/nbase/WorkerThreads.h"
#include "uikit/core/Window.h"

void WhenEndMayBeNear(ui::ScrollableBox& list, std::function<void()> action)
{
    const auto is_due = std::make_shared<bool>(false);
    const auto act_soon = [&list, is_due, action = std::move(action)](ui::EventArgs*) {
        if (!std::exchange(*is_due, true)) // one look for all events of this moment, after the layout
            nbase::PostTaskToThread(uthread::UI, list.ToWeakCallback([=, &list] {
                *is_due = false;
                list.GetWindow()->Layout();
                action();
            }));
        return true;
    };
    for (const ui::EventType type : {ui::EventType::ScrollChange, ui::EventType::ScrollWheel, ui::EventType::KeyDown,
                                     ui::EventType::PositionChange})
        list.AttachBubbledEvent(type, act_soon);
}
