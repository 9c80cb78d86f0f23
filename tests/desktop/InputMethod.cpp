/*
 * Acts as an X input method server on a thread of its own and answers a client's keys with a
 * made-up word and a fixed character. Server's constructor opens the method; Run then feeds X
 * events to the library, which calls back into answer, and from there keys go to TakeKey, which
 * shows the word through Draw. Once the thread runs, word and the connection belong to it until it
 * is joined. The key count is read from outside meanwhile, so it is atomic.
 */
#include "tests/desktop/InputMethod.h"

#include <poll.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

#include <cstdlib>
#include <stdexcept>
#include <string>
#include <vector>

namespace desktop {

namespace {

constexpr char kName[] = "vemo-test"; // tests/support/main.cpp tells it to the clients
constexpr int kSpace = 65;            // on every keyboard of a virtual server

} // namespace

struct InputMethod::Server {
    explicit Server(std::atomic<int>& keys);
    ~Server()
    {
        xcb_im_destroy(method);
        xcb_disconnect(connection);
    }

    void Run(const std::stop_token& stop);
    void TakeKey(xcb_im_input_context_t* context, xcb_key_press_event_t& key);
    void Draw(xcb_im_input_context_t* context, const std::string& text);

    std::atomic<int>& keys;
    xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
    xcb_im_t* method = nullptr;
    std::string word;
};

InputMethod::Server::Server(std::atomic<int>& heard) : keys(heard)
{
    xcb_compound_text_init();
    const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
    const xcb_window_t window = xcb_generate_id(connection);
    xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, screen->root, 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, screen->root_visual, 0, nullptr);
    // The client draws the unfinished word itself, as the preedit callbacks tell it.
    std::uint32_t style = XCB_IM_PreeditCallbacks | XCB_IM_StatusNothing;
    char encoding[] = "COMPOUND_TEXT";
    xcb_im_encoding_t encodings[] = {encoding};
    const xcb_im_styles_t all_styles{1, &style};
    const xcb_im_encodings_t all_encodings{1, encodings};
    const auto answer = [](xcb_im_t*, xcb_im_client_t*, xcb_im_input_context_t* context,
                           const xcb_im_packet_header_fr_t* header, void*, void* data, void* self) {
        if (header->major_opcode == XCB_XIM_FORWARD_EVENT)
            static_cast<Server*>(self)->TakeKey(context, *static_cast<xcb_key_press_event_t*>(data));
        // No preedit is ended here; the next letter finds word empty and starts a new one.
        if (header->major_opcode == XCB_XIM_UNSET_IC_FOCUS)
            static_cast<Server*>(self)->word.clear();
    };
    method = xcb_im_create(connection, 0, window, kName, XCB_IM_ALL_LOCALES, &all_styles, nullptr, nullptr,
                           &all_encodings, 0, answer, this);
    if (!xcb_im_open_im(method))
        throw std::runtime_error("The desktop has an input method already.");
}

void InputMethod::Server::Run(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        // Answers from the last turn may still be buffered, and the client would wait for them.
        xcb_flush(connection);
        pollfd waiting{xcb_get_file_descriptor(connection), POLLIN, 0};
        // The limit of 20 ms lets a stop request be noticed when no events come.
        poll(&waiting, 1, 20);
        while (const std::unique_ptr<xcb_generic_event_t, decltype(&std::free)> event{xcb_poll_for_event(connection),
                                                                                      std::free})
            xcb_im_filter_event(method, event.get());
    }
}

void InputMethod::Server::TakeKey(xcb_im_input_context_t* context, xcb_key_press_event_t& key)
{
    if (key.response_type != XCB_KEY_PRESS)
        return;
    if (key.detail > kSpace) // arrows and the like
        return xcb_im_forward_event(method, context, &key);
    // Space counts too: three letters and a space make 4.
    ++keys;
    if (key.detail != kSpace) {
        if (word.empty())
            xcb_im_preedit_start_callback(method, context);
        // Whatever the letter, the word grows by an n: three keys give "nnn".
        return Draw(context, word + "n");
    }
    Draw(context, "");
    xcb_im_preedit_done_callback(method, context);
    const std::string written = "中";
    std::size_t length = 0;
    const std::unique_ptr<char, decltype(&std::free)> text(
        xcb_utf8_to_compound_text(written.data(), written.size(), &length), std::free);
    xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, text.get(), static_cast<std::uint32_t>(length), 0);
}

void InputMethod::Server::Draw(xcb_im_input_context_t* context, const std::string& text)
{
    xcb_im_preedit_draw_fr_t change{};
    // The whole old word is replaced, so its length is taken before word changes: from "n" to
    // "nn", chg_length is 1 and the new length 2. Bytes equal characters here, since word holds
    // nothing but n.
    change.chg_length = static_cast<std::uint32_t>(word.size());
    word = text;
    change.length_of_preedit_string = static_cast<std::uint16_t>(word.size());
    change.preedit_string = reinterpret_cast<std::uint8_t*>(word.data());
    std::vector<std::uint32_t> looks(word.size());
    change.feedback_array.size = static_cast<std::uint32_t>(looks.size());
    change.feedback_array.items = looks.data();
    change.status = word.empty() ? 1 : 0; // no text
    xcb_im_preedit_draw_callback(method, context, &change);
}

// Members are made in declared order, so the thread starts with a finished server_, and not at all
// if Server throws.
InputMethod::InputMethod()
    : server_(std::make_unique<Server>(keys_)), thread_([this](const std::stop_token& stop) { server_->Run(stop); })
{
}

InputMethod::~InputMethod()
{
    // The thread uses server_, so it must have left Run before the members go.
    thread_.request_stop();
    thread_.join();
}

} // namespace desktop
