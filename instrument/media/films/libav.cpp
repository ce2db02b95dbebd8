/*
 * Frees what the owners hold; the library's functions null the pointer they get, here a copy.
 */
#include "instrument/media/films/libav.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

void FreeLibav::operator()(AVCodecContext* codec) const {
  avcodec_free_context(&codec);
}
void FreeLibav::operator()(AVFrame* frame) const {
  av_frame_free(&frame);
}
void FreeLibav::operator()(AVPacket* packet) const {
  av_packet_free(&packet);
}
