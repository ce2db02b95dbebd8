/*
 * Loads a VST3 plug-in into this process and drives it as a host does. Module opens the library
 * and fetches its factory, Instance creates the first class of that factory and passes sound,
 * parameters and state through it, and Editor shows its view in an X11 window and answers its
 * wishes for a size. Instances have to go before their Module, whose library holds their code.
 * Start comes before Play, and the position in the song runs on from one Play to the next.
 */
#include "tests/vst3_host/host.h"

#include <dlfcn.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <filesystem>

namespace host {

// --- Module

Module::Module(const std::string& bundle, v3_funknown** context) {
  const std::filesystem::path path(bundle);
  // For "/x/Name.vst3" this gives "/x/Name.vst3/Contents/x86_64-linux/Name.so". The path must not
  // end in a slash, as its stem would be empty.
  const std::string file = path / "Contents/x86_64-linux" / path.stem().concat(".so");
  mLibrary = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!mLibrary) {
    mFailure = dlerror();
    return;
  }
  const auto enter = reinterpret_cast<bool (*)(void*)>(dlsym(mLibrary, "ModuleEntry"));
  const auto getFactory = reinterpret_cast<void* (*)()>(dlsym(mLibrary, "GetPluginFactory"));
  // ModuleEntry has to run before the factory is fetched. After a failure mFactory stays null and
  // Failure tells why.
  if (!enter || !getFactory || !enter(mLibrary)) {
    mFailure = "no entry";
    return;
  }
  mFactory = static_cast<v3_plugin_factory**>(getFactory());
  const Ref<v3_plugin_factory_3> third(mFactory, v3_plugin_factory_3_iid);
  if (third && context) third->set_host_context(third.Get(), context);
}

// The factory is released before ModuleExit, and the library closed last, because the code for
// both is in it.
Module::~Module() {
  if (mFactory) v3_cpp_obj_unref(mFactory);
  if (!mLibrary) return;
  if (const auto leave = reinterpret_cast<bool (*)()>(dlsym(mLibrary, "ModuleExit"))) leave();
  dlclose(mLibrary);
}

// --- Instance

double Line::At(int frame) const {
  // Finds the first point after the frame and goes straight from the one before it. With points
  // (0, 0) and (100, 1), frame 25 gives 0.25. Before the first point and after the last their
  // values hold. There must be at least one point, and they must be sorted by frame.
  const auto next = std::find_if(points.begin(), points.end(), [&](auto& p) { return p.first > frame; });
  if (next == points.begin()) return next->second;
  if (next == points.end()) return points.back().second;
  const auto& [from, a] = next[-1];
  const auto& [to, b] = *next;
  return a + (b - a) * (frame - from) / (to - from);
}

Instance::Instance(const Module& module) {
  v3_class_info about{};
  void* object = nullptr;
  v3_cpp_obj(module.Factory())->get_class_info(module.Factory(), 0, &about);
  v3_cpp_obj(module.Factory())->create_instance(module.Factory(), about.class_id, v3_component_iid, &object);
  component = Ref<v3_component>(object, v3_component_iid);
  if (!component) return;
  // The Ref holds a reference of its own, so the one that came with create_instance is given back.
  v3_cpp_obj_unref(static_cast<v3_component**>(object));
  v3_cpp_obj_initialize(component.Get(), static_cast<v3_funknown**>(nullptr));
  // Processor and controller are asked from the same object, so the plug-in has to have both in
  // one class.
  processor = Ref<v3_audio_processor>(object, v3_audio_processor_iid);
  controller = Ref<v3_edit_controller>(object, v3_edit_controller_iid);
  controller->set_component_handler(controller.Get(), handler.Get());
}

Instance::~Instance() {
  Stop();
  // The handler is a member and goes with this instance, so the controller has to let go of it
  // first.
  controller->set_component_handler(controller.Get(), nullptr);
  v3_cpp_obj_terminate(component.Get());
}

void Instance::Start(double rate, int mostFrames, bool offline) {
  // A plug-in must be inactive while its processing is set up.
  Stop();
  mRate = rate;
  v3_process_setup setup{offline ? V3_OFFLINE : V3_REALTIME, V3_SAMPLE_32, mostFrames, rate};
  processor->setup_processing(processor.Get(), &setup);
  component->set_active(component.Get(), 1);
  processor->set_processing(processor.Get(), 1);
}

void Instance::Stop() {
  processor->set_processing(processor.Get(), 0);
  component->set_active(component.Get(), 0);
}

// The sound is a copy that the plug-in overwrites in place, since input and output name the same
// channels. The last buffer may be shorter: 1000 frames in buffers of 480 make 480, 480 and 40.
Sound Instance::Play(Sound sound, int buffer, const std::vector<Line>& lines) {
  for (int start = 0; start < sound.Frames(); start += buffer) {
    const int frames = std::min(buffer, sound.Frames() - start);
    std::vector<std::unique_ptr<Queue>> queues;
    std::vector<Queue*> all;
    for (const Line& line : lines) {
      // A buffer gets the line's value at its first and last frame and the points between, counted
      // from its start. With points (0, 0) and (100, 1) and buffers of 64, the first gets 0 at 0
      // and 0.63 at 63, the second 0.64 at 0, 1 at 36 and 1 at 63.
      std::vector<Queue::Point> points{{0, line.At(start)}};
      for (const auto& [frame, value] : line.points) {
        if (frame > start && frame < start + frames - 1) points.emplace_back(frame - start, value);
      }
      // A buffer of one frame has its point already.
      if (frames > 1) points.emplace_back(frames - 1, line.At(start + frames - 1));
      all.push_back(queues.emplace_back(std::make_unique<Queue>(line.param, points)).get());
    }
    Changes changes(all);
    float* channels[] = {sound.left.data() + start, sound.right.data() + start};
    v3_audio_bus_buffers in{2, 0, {channels}}, out{2, 0, {channels}};
    v3_process_context context{};
    context.state = V3_PROCESS_CTX_TEMPO_VALID | V3_PROCESS_CTX_PROJECT_TIME_VALID |
                    (transport.plays ? V3_PROCESS_CTX_PLAYING : 0);
    context.sample_rate = mRate;
    context.bpm = transport.tempo;
    context.project_time_in_samples = mPosition;
    // At 120 beats a minute, 48000 frames at a rate of 48000 are 2 quarters.
    context.project_time_quarters = static_cast<double>(mPosition) / mRate * transport.tempo / 60;
    v3_process_data data{V3_REALTIME, V3_SAMPLE_32,  frames,  1,       1,       &in,
                         &out,        changes.Get(), nullptr, nullptr, nullptr, &context};
    Process(data);
    if (transport.plays) mPosition += frames;
  }
  return sound;
}

Bytes Instance::Save() {
  Stream stream;
  return component->get_state(component.Get(), stream.Get()) == V3_OK ? stream.bytes : Bytes();
}

bool Instance::Load(const Bytes& state) {
  // Reading moves a stream on, so the controller gets one of its own. The result is the
  // component's answer alone.
  Stream stream(state), again(state);
  const bool taken = component->set_state(component.Get(), stream.Get()) == V3_OK;
  controller->set_component_state(controller.Get(), again.Get());
  return taken;
}

// --- Editor

static constexpr v3_plugin_frame_cpp kFrame{{kUnknown<Editor>}, {kCall<&Editor::Resize>}};

Editor::Editor(Instance& instance, Loop& loop, bool offersLoop)
    : mLoop(loop), mOffersLoop(offersLoop), mFrame{&kFrame, this} {
  mView = instance.controller->create_view(instance.controller.Get(), "editor");
  if (!mView) return;
  v3_cpp_obj(mView)->set_frame(mView, reinterpret_cast<v3_plugin_frame**>(&mFrame));
  v3_cpp_obj(mView)->get_size(mView, &size);  // before there is a window
  mDisplay = xcb_connect(nullptr, nullptr);
  if (!xcb_connection_has_error(static_cast<xcb_connection_t*>(mDisplay))) MakeWindow();
}

void Editor::MakeWindow() {
  auto* x = static_cast<xcb_connection_t*>(mDisplay);
  const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(x)).data;
  mWindow = xcb_generate_id(x);
  const uint32_t events = XCB_EVENT_MASK_KEY_PRESS;
  xcb_create_window(x, XCB_COPY_FROM_PARENT, mWindow, screen->root, 0, 0, static_cast<uint16_t>(size.right),
                    static_cast<uint16_t>(size.bottom), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                    XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
  xcb_map_window(x, mWindow);
  // The reply comes after the server has handled the requests before it, so the window exists when
  // the plug-in turns to it over another connection.
  free(xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr));
  mIsOpen = v3_cpp_obj(mView)->attached(mView, reinterpret_cast<void*>(uintptr_t{mWindow}),
                                        V3_VIEW_PLATFORM_TYPE_X11) == V3_OK;
}

// The plug-in isn't told that the old one goes.
void Editor::MoveToNewWindow() {
  const uint32_t old = mWindow;
  MakeWindow();
  auto* x = static_cast<xcb_connection_t*>(mDisplay);
  xcb_destroy_window(x, old);
  xcb_flush(x);
}

int Editor::CountKeys() {
  int keys = 0;
  while (auto* event = xcb_poll_for_event(static_cast<xcb_connection_t*>(mDisplay))) {
    // The top bit marks events that were sent by another client, and those count as well. Other
    // events are thrown away.
    keys += (event->response_type & 0x7f) == XCB_KEY_PRESS;
    free(event);
  }
  return keys;
}

void Editor::DestroyWindow() {
  auto* x = static_cast<xcb_connection_t*>(mDisplay);
  xcb_destroy_window(x, mWindow);
  // Waits until the window is really gone. mIsOpen stays true, so Close still calls removed.
  free(xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr));
}

// The view loses its frame first, so it can't ask this editor for a size while it goes. The
// pointers are cleared on the way, which lets the destructor call this again after an explicit
// Close.
void Editor::Close() {
  if (mView) {
    v3_cpp_obj(mView)->set_frame(mView, nullptr);
    if (mIsOpen) v3_cpp_obj(mView)->removed(mView);
    v3_cpp_obj_unref(std::exchange(mView, nullptr));
  }
  mIsOpen = false;
  if (mDisplay) xcb_disconnect(static_cast<xcb_connection_t*>(std::exchange(mDisplay, nullptr)));
}

v3_result Editor::QueryInterface(const uint8_t* id, void** object) {
  // The plug-in gets the run loop by asking its frame, and the reference is then counted by the
  // loop.
  if (mOffersLoop && IsOneOf(id, v3_run_loop_iid)) return mLoop.QueryInterface(id, object);
  *object = IsOneOf(id, v3_funknown_iid, v3_plugin_frame_iid) ? &mFrame : nullptr;
  if (!*object) return V3_NO_INTERFACE;
  AddRef();
  return V3_OK;
}

// Like hosts that ask whether the editor can be resized at all, and take the size back if it can't.
v3_result Editor::Resize(v3_plugin_view** view, v3_view_rect* wanted) {
  if (onSize) {
    onSize();
    return V3_OK;
  }
  if (!allowsSizes) return V3_FALSE;
  if (least) {
    if (v3_cpp_obj(view)->can_resize(view) == V3_OK) {
      // The view is told the size it wanted while the window keeps its least. With a least of 800
      // x 600 and a wish for 400 x 300, the view hears 400 x 300, and LayOut later brings 800 x
      // 600.
      size = {0, 0, std::max(wanted->right, least->right), std::max(wanted->bottom, least->bottom)};
    } else {
      // size stays as it was, so LayOut brings the former size back.
      least = *wanted;
    }
    return v3_cpp_obj(view)->on_size(view, wanted);
  }
  v3_view_rect given = *wanted, now{};
  v3_cpp_obj(view)->get_size(view, &now);
  if (now.right == wanted->right && now.bottom == wanted->bottom) return V3_OK;  // there already
  // Without gives, a view that can be resized may correct its own wish. For one that can't, size
  // is unchanged and the answer repeats the old one.
  if (gives) {
    size = gives(given);
  } else if (v3_cpp_obj(view)->can_resize(view) == V3_OK) {
    v3_cpp_obj(view)->check_size_constraint(view, &given);
    size = given;
  }
  if (!answersLate) Answer();
  return V3_OK;
}

void Editor::Answer() {
  auto* x = static_cast<xcb_connection_t*>(mDisplay);
  // The window changes before the view hears of it, as the view may look at its parent in on_size.
  const uint32_t values[] = {static_cast<uint32_t>(size.right), static_cast<uint32_t>(size.bottom)};
  xcb_configure_window(x, mWindow, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
  xcb_flush(x);
  v3_cpp_obj(mView)->on_size(mView, &size);
}

void Editor::LayOut() {
  v3_view_rect now{};
  v3_cpp_obj(mView)->get_size(mView, &now);
  if (now.right != size.right || now.bottom != size.bottom) Answer();
}

}  // namespace host
