#include "framework/x11/X11Pointers.h"

#include <gtest/gtest.h>

#include <cstring>

#include "support/TestDisplay.h"

namespace iplug::igraphics {
namespace {

// No server without a screen has fingers or fine wheels: their events are made by hand.
class X11PointersTest : public testing::Test {
 protected:
  ~X11PointersTest() override { xcb_disconnect(xcb); }

  struct Event {
    xcb_input_button_press_event_t head{};
    uint32_t buttons = 0, axes = 0;
    xcb_input_fp3232_t values[3]{};
  };
  Event Make(int type) {
    Event event;
    event.head.response_type = XCB_GE_GENERIC;
    event.head.extension = xcb_get_extension_data(xcb, &xcb_input_id)->major_opcode;
    event.head.event_type = uint16_t(type);
    event.head.event = 77;
    event.head.sourceid = 200;
    event.head.event_x = 10 * 65536 + 32768;
    event.head.buttons_len = event.head.valuators_len = 1;
    return event;
  }
  std::optional<X11PointerEvent> Read(const Event& event) {
    return pointers.Read(reinterpret_cast<const xcb_generic_event_t&>(event));
  }

  TestDisplay display;
  xcb_connection_t* const xcb = xcb_connect(nullptr, nullptr);
  X11Pointers pointers{xcb};
};

TEST_F(X11PointersTest, FineWheelsTurnByPartsOfANotch) {
  pointers.SetWheels(200, {{.axis = 1, .increment = -1, .isSideways = true},
                           {.axis = 3, .increment = 120, .position = 1000}});
  Event event = Make(XCB_INPUT_MOTION);
  event.axes = 1 << 0 | 1 << 3;  // only axes that changed have a value
  event.values[0] = {55, 0};
  event.values[1] = {1030, 0};
  const auto read = Read(event);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->kind, X11PointerEvent::Kind::Wheel);
  EXPECT_FLOAT_EQ(read->notches, -0.25f);
  EXPECT_FLOAT_EQ(read->at.x, 10.5f);
  EXPECT_FALSE(read->isSideways);
  EXPECT_EQ(Read(event)->notches, 0) << "it stands still";

  Event swipe = Make(XCB_INPUT_MOTION);
  swipe.axes = 1 << 1 | 1 << 3;
  swipe.values[0] = {2, 0};
  swipe.values[1] = {1060, 0};
  EXPECT_FLOAT_EQ(Read(swipe)->notches, 2);
  EXPECT_EQ(Read(swipe)->notches, 0) << "the other one doesn't follow later";
  swipe.values[0] = {1, 0};
  EXPECT_TRUE(Read(swipe)->isSideways);

  Event button = Make(XCB_INPUT_BUTTON_PRESS);  // the same turn, for programs that know no axes
  button.head.detail = 5;
  button.head.flags = XCB_INPUT_POINTER_EVENT_FLAGS_POINTER_EMULATED;
  EXPECT_FALSE(Read(button));
}

TEST_F(X11PointersTest, FingersKeepTheirNumbers) {
  Event event = Make(XCB_INPUT_TOUCH_BEGIN);
  event.head.detail = 4711;
  const auto down = Read(event);
  ASSERT_TRUE(down);
  EXPECT_EQ(down->kind, X11PointerEvent::Kind::FingerDown);
  EXPECT_EQ(down->finger, 4711u);
  EXPECT_EQ(pointers.WindowOf(reinterpret_cast<const xcb_generic_event_t&>(event)), 77u);
}

}  // namespace
}  // namespace iplug::igraphics
