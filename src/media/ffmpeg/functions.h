// The functions of FFmpeg's libraries that the program uses. To use another function, add it here.
#pragma once

// clang-format off
#define FFMPEG_AVUTIL(F) \
    F(av_buffer_ref) \
    F(av_channel_layout_copy) \
    F(av_channel_layout_default) \
    F(av_channel_layout_uninit) \
    F(av_dict_free) \
    F(av_dict_get) \
    F(av_dict_parse_string) \
    F(av_dict_set) \
    F(av_dict_set_int) \
    F(av_display_rotation_get) \
    F(av_frame_alloc) \
    F(av_frame_copy_props) \
    F(av_frame_free) \
    F(av_frame_get_buffer) \
    F(av_frame_make_writable) \
    F(av_frame_move_ref) \
    F(av_frame_ref) \
    F(av_frame_unref) \
    F(av_free) \
    F(av_freep) \
    F(av_get_bytes_per_sample) \
    F(av_get_pix_fmt) \
    F(av_hwdevice_ctx_create) \
    F(av_hwframe_transfer_data) \
    F(av_log_format_line2) \
    F(av_log_set_callback) \
    F(av_malloc) \
    F(av_max_alloc) \
    F(av_opt_set) \
    F(av_opt_set_int) \
    F(av_pix_fmt_desc_get) \
    F(av_reduce) \
    F(av_rescale_q) \
    F(av_rescale_q_rnd) \
    F(av_strerror) \
    F(avutil_version)

// F is applied to one name after another with nothing between them, so a macro passed as F has to
// bring its own separator, such as a semicolon. A context from swr_alloc_set_opts2 can't convert
// until swr_init has succeeded.
#define FFMPEG_SWRESAMPLE(F) \
    F(swr_alloc_set_opts2) \
    F(swr_convert) \
    F(swr_free) \
    F(swr_init) \
    F(swresample_version)

// sws_getCachedContext returns the context it was given if sizes, formats and flags still match.
// Otherwise it frees that one and makes another, so a caller must go on with the returned pointer
// only.
#define FFMPEG_SWSCALE(F) \
    F(sws_freeContext) \
    F(sws_getCachedContext) \
    F(sws_getCoefficients) \
    F(sws_scale) \
    F(sws_setColorspaceDetails) \
    F(swscale_version)

// A name belongs in the list of the library that exports it: the packet functions come from
// libavcodec, though their prefix is also that of libavutil. The last name has no backslash, so a
// name added below it needs one on the line before, or the macro ends too early.
#define FFMPEG_AVCODEC(F) \
    F(av_grow_packet) \
    F(av_packet_alloc) \
    F(av_packet_free) \
    F(av_packet_get_side_data) \
    F(av_packet_move_ref) \
    F(av_packet_ref) \
    F(av_packet_rescale_ts) \
    F(av_packet_unref) \
    F(avcodec_alloc_context3) \
    F(avcodec_encode_subtitle) \
    F(avcodec_find_decoder) \
    F(avcodec_find_decoder_by_name) \
    F(avcodec_find_encoder) \
    F(avcodec_find_encoder_by_name) \
    F(avcodec_flush_buffers) \
    F(avcodec_free_context) \
    F(avcodec_get_hw_config) \
    F(avcodec_get_name) \
    F(avcodec_open2) \
    F(avcodec_parameters_copy) \
    F(avcodec_parameters_from_context) \
    F(avcodec_parameters_to_context) \
    F(avcodec_receive_frame) \
    F(avcodec_receive_packet) \
    F(avcodec_send_frame) \
    F(avcodec_send_packet) \
    F(avcodec_version)

// The avio functions are part of libavformat. What avformat_open_input has opened ends with
// avformat_close_input, while avformat_free_context is for contexts made for output.
// avio_context_free leaves the buffer to the caller.
#define FFMPEG_AVFORMAT(F) \
    F(av_find_best_stream) \
    F(av_guess_format) \
    F(av_guess_frame_rate) \
    F(av_guess_sample_aspect_ratio) \
    F(av_interleaved_write_frame) \
    F(av_probe_input_buffer2) \
    F(av_read_frame) \
    F(av_seek_frame) \
    F(av_stream_add_side_data) \
    F(av_stream_get_side_data) \
    F(av_stream_new_side_data) \
    F(av_write_frame) \
    F(av_write_trailer) \
    F(avformat_alloc_context) \
    F(avformat_alloc_output_context2) \
    F(avformat_close_input) \
    F(avformat_find_stream_info) \
    F(avformat_free_context) \
    F(avformat_new_stream) \
    F(avformat_open_input) \
    F(avformat_query_codec) \
    F(avformat_seek_file) \
    F(avformat_version) \
    F(avformat_write_header) \
    F(avio_alloc_context) \
    F(avio_closep) \
    F(avio_context_free) \
    F(avio_flush) \
    F(avio_open2) \
    F(avio_size)

// clang-format on
