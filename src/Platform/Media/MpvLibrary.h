#pragma once

#include <Platform/Process/LoadedLibrary.h>

#include <mpv/client.h>
#include <mpv/render.h>

namespace Platform {

/// The functions of libmpv, without the "mpv_" in front.
class MpvLibrary : public LoadedLibrary {
public:
    /// Null when it is not installed. Any thread, but the first call takes a while.
    static const MpvLibrary* Get();

private:
    MpvLibrary();

public:
    decltype(mpv_client_api_version)* const client_api_version = Find("mpv_client_api_version");
    decltype(mpv_create)* const create = Find("mpv_create");
    decltype(mpv_initialize)* const initialize = Find("mpv_initialize");
    decltype(mpv_terminate_destroy)* const terminate_destroy = Find("mpv_terminate_destroy");
    decltype(mpv_error_string)* const error_string = Find("mpv_error_string");
    decltype(mpv_set_option_string)* const set_option_string = Find("mpv_set_option_string");
    decltype(mpv_command_async)* const command_async = Find("mpv_command_async");
    decltype(mpv_set_property_async)* const set_property_async = Find("mpv_set_property_async");
    decltype(mpv_get_property_async)* const get_property_async = Find("mpv_get_property_async");
    decltype(mpv_observe_property)* const observe_property = Find("mpv_observe_property");
    decltype(mpv_request_log_messages)* const request_log_messages = Find("mpv_request_log_messages");
    decltype(mpv_set_wakeup_callback)* const set_wakeup_callback = Find("mpv_set_wakeup_callback");
    decltype(mpv_wait_event)* const wait_event = Find("mpv_wait_event");
    decltype(mpv_hook_add)* const hook_add = Find("mpv_hook_add");
    decltype(mpv_hook_continue)* const hook_continue = Find("mpv_hook_continue");

    decltype(mpv_render_context_create)* const render_context_create = Find("mpv_render_context_create");
    decltype(mpv_render_context_free)* const render_context_free = Find("mpv_render_context_free");
    decltype(mpv_render_context_render)* const render_context_render = Find("mpv_render_context_render");
    decltype(mpv_render_context_update)* const render_context_update = Find("mpv_render_context_update");
    decltype(mpv_render_context_set_update_callback)* const render_context_set_update_callback =
        Find("mpv_render_context_set_update_callback");
};

}  // namespace Platform
