/*
 * Lets unique_ptr own the film library's objects; bare declarations of its types spare those who
 * include this the library's own headers.
 */
#pragma once

#include <memory>

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;

// Owners for what the film library hands out.
struct FreeLibav {
  void operator()(AVCodecContext* codec) const;
  void operator()(AVFrame* frame) const;
  void operator()(AVPacket* packet) const;
};
using OwnedCodec = std::unique_ptr<AVCodecContext, FreeLibav>;
using OwnedFrame = std::unique_ptr<AVFrame, FreeLibav>;
using OwnedPacket = std::unique_ptr<AVPacket, FreeLibav>;
