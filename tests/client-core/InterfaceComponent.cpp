/*
 * Registers two base parts of one object under two names in the shared registry, then checks
 * lookup by name and type and what unregistering leaves behind.
 */
#include "ZQClient/core/InterfaceComponent.h"

#include <doctest/doctest.h>

namespace {

struct MainPart : CInterface {};
struct LoginPart : CInterface {};
struct Frame : MainPart, LoginPart {};

} // namespace

TEST_CASE("An interface is found by name and kind until it is unregistered, and its name is never given again")
{
    Frame frame;
    auto& registry = CInterfaceComponent::GetInstance();
    CHECK_FALSE(FindInterface<LoginPart>("login"));
    CHECK_FALSE(registry.Unregister("login"));
    // Frame holds CInterface once through each part, so the cast has to say which one is meant.
    CHECK(registry.Register("main", static_cast<MainPart*>(&frame)));
    CHECK(registry.Register("login", static_cast<LoginPart*>(&frame)));
    CHECK(FindInterface<LoginPart>("login") == &frame);
    CHECK(FindInterface<Frame>("main") == FindInterface<Frame>("login"));

    Frame other;
    CHECK_FALSE(registry.Register("main", static_cast<MainPart*>(&other)));
    CHECK(registry.Unregister("main"));
    CHECK_FALSE(FindInterface<MainPart>("main"));
    // Even after Unregister the name stays used up, also for another object.
    CHECK_FALSE(registry.Register("main", static_cast<MainPart*>(&other)));
}
