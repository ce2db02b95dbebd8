/*
 * Measures and draws text with FreeType, keeping rendered letters as coverage masks. Load opens a
 * font under an id; Width and Draw then walk the text by characters, ask FaceFor which face writes
 * each and move on by Advance, so both agree on the length. Upright letters come from a Size, one
 * per face and rounded size, and may wait in a PaintList whose entries point to their masks. So
 * the masks may be freed only once that list has run. Turned letters are rendered anew and painted
 * at once.
 */
#include "framework/graphics/font_book.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <array>
#include <cmath>
#include <fstream>
#include <unordered_map>
#include <vector>

#include "framework/graphics/geometry.h"
#include "framework/graphics/spare_fonts.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

constexpr int kPhases = 4;                  // places within a pixel where a letter may stand
constexpr size_t kMaxGlyphBytes = 8 << 20;  // then the cache starts afresh
constexpr int kCommonCharacters = 0x180;    // Latin with its accents: looked up without a search

// The mask has one byte of coverage per pixel, its rows without gaps. Width 0 with `ready` set
// means there is nothing to paint: a space, or a letter that couldn't be rendered.
struct Glyph {
  int left = 0, top = 0, width = 0, height = 0;
  std::unique_ptr<uint8_t[]> mask;
  bool ready = false;
};

}  // namespace

struct FontBook::Face {
  FT_Face face = nullptr;
  // FreeType reads from these bytes as long as the face is open, so they must outlive it and stay
  // unchanged.
  std::vector<char> file;
  mutable std::array<float, kCommonCharacters> common{};  // advances in ems; 0: not asked yet
  mutable std::unordered_map<char32_t, float> others;

  float Advance(char32_t c) const {
    if (c < kCommonCharacters) {
      if (common[c] == 0) common[c] = ReadAdvance(c);
      return common[c];
    }
    const auto [at, isNew] = others.try_emplace(c, 0.f);
    if (isNew) at->second = ReadAdvance(c);
    return at->second;
  }
  float ReadAdvance(char32_t c) const {
    // The floor of 1e-6 keeps a known width apart from 0, which means not asked yet. Without
    // scaling, the advance is in the font's own units: 1024 at 2048 per em gives 0.5.
    if (c < ' ' || FT_Load_Char(face, c, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP) != 0) return 1e-6f;
    return std::max(1e-6f, static_cast<float>(face->glyph->metrics.horiAdvance) / face->units_per_EM);
  }
};

// The glyphs of one font at one size.
struct FontBook::Size {
  const Face* face = nullptr;
  int size64 = 0;  // in 64ths of a pixel
  std::array<std::array<Glyph, kPhases>, kCommonCharacters> common;
  std::unordered_map<char32_t, std::array<Glyph, kPhases>> others;

  Glyph& At(char32_t c, int phase) { return c < kCommonCharacters ? common[c][phase] : others[c][phase]; }
};

struct FontBook::Cache {
  FT_Library library = nullptr;
  std::vector<std::pair<FontId, std::unique_ptr<Face>>> faces;
  std::unordered_map<uint64_t, std::unique_ptr<Size>> sizes;
  size_t bytes = 0;

  std::unordered_map<char32_t, const Face*>
      spares;  // for characters that our fonts lack; null: nobody has it
  std::vector<std::unique_ptr<Face>> spareFaces;

  std::unique_ptr<Face> Read(const std::string& path, int index) {
    std::ifstream file(path, std::ios::binary);
    auto face = std::make_unique<Face>();
    face->file.assign(std::istreambuf_iterator<char>(file), {});
    if (!library || face->file.empty()) return nullptr;
    if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(face->file.data()),
                           static_cast<FT_Long>(face->file.size()), index, &face->face) != 0) {
      return nullptr;
    }
    if (FT_IS_SCALABLE(face->face)) return face;
    FT_Done_Face(face->face);
    return nullptr;
  }

  // The face that writes this character: the wanted one, or one from this machine. Names of files come in
  // every script.
  const Face& FaceFor(const Face& wanted, char32_t c) {
    constexpr size_t kMaxSpareFaces = 12;
    if (c < kCommonCharacters || c == 0xFFFD || FT_Get_Char_Index(wanted.face, c) != 0) return wanted;
    // Keyed by the character alone, so all fonts share the answer. A failed search stays as null
    // and isn't repeated.
    const auto [at, isNew] = spares.try_emplace(c, nullptr);
    if (isNew) {
      for (const auto& face : spareFaces) {
        if (!at->second && FT_Get_Char_Index(face->face, c) != 0) at->second = face.get();
      }
      // Faces already open were asked first. Once 12 are open no more files are read, and a
      // character that none of them has is left to the wanted face.
      if (!at->second && spareFaces.size() < kMaxSpareFaces) {
        const FontFile file = FindFontFor(c);
        if (auto face = file.path.empty() ? nullptr : Read(file.path, file.index)) {
          at->second = face.get();
          spareFaces.push_back(std::move(face));
        }
      }
    }
    return at->second ? *at->second : wanted;
  }

  const Face* Find(FontId id) const {
    for (const auto& [name, face] : faces) {
      if (name == id) return face.get();
    }
    return nullptr;
  }
  const Face* FindOrRegular(FontId id) const {
    if (const Face* face = Find(id)) return face;
    if (const Face* regular = Find(kRegularFont)) return regular;
    return faces.empty() ? nullptr : faces.front().second.get();
  }

  void Clear() {
    sizes.clear();
    bytes = 0;
  }

  Size& SizeOf(const Face* face, float pixels) {
    // Rounds to sixteenths of a pixel, so that nearly equal sizes share their glyphs: 12.3 becomes
    // 197 sixteenths, which is 788 in 64ths.
    const int size64 = std::max(8, static_cast<int>(std::lround(pixels * 16)) * 4);
    const uint64_t key =
        reinterpret_cast<uintptr_t>(face) * 0x9E3779B97F4A7C15u + static_cast<uint64_t>(size64);
    std::unique_ptr<Size>& size = sizes[key];
    if (!size) {
      size = std::make_unique<Size>();
      size->face = face;
      size->size64 = size64;
      bytes += sizeof(Size);
    }
    return *size;
  }

  // Leaves the letter in the face's slot, turned and moved.
  static bool Render(const Face& face, int size64, char32_t c, int hinting, const FT_Matrix* turn,
                     FT_Vector move) {
    // At 72 dots per inch a point is a pixel, so size64 counts 64ths of a pixel.
    if (FT_Set_Char_Size(face.face, 0, size64, 72, 72) != 0) return false;
    if (FT_Load_Char(face.face, c, hinting | FT_LOAD_NO_BITMAP) != 0) return false;
    const FT_GlyphSlot slot = face.face->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return false;
    // Turned before it is moved, or the move would be turned as well.
    if (turn) FT_Outline_Transform(&slot->outline, turn);
    FT_Outline_Translate(&slot->outline, move.x, move.y);
    return FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) == 0;
  }

  const Glyph& Ready(Size& size, char32_t c, int phase) {
    Glyph& glyph = size.At(c, phase);
    if (glyph.ready) return glyph;
    // Set before rendering, so that a letter that fails isn't tried again at each draw.
    glyph.ready = true;
    // Fitted to whole pixels in height only: stems stay where the widths put them.
    if (!Render(*size.face, size.size64, c, FT_LOAD_TARGET_LIGHT, nullptr, {phase * 64 / kPhases, 0}))
      return glyph;
    const FT_GlyphSlot slot = size.face->face->glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    glyph.width = static_cast<int>(bitmap.width);
    glyph.height = static_cast<int>(bitmap.rows);
    const size_t area = static_cast<size_t>(glyph.width) * static_cast<size_t>(glyph.height);
    glyph.mask = std::make_unique<uint8_t[]>(area);
    for (int y = 0; y < glyph.height; ++y) {
      // FreeType's rows lie `pitch` bytes apart, which need not be the width. FillMask is told no
      // pitch, so they are packed here.
      const uint8_t* row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
      std::copy(row, row + glyph.width, &glyph.mask[static_cast<size_t>(y * glyph.width)]);
    }
    bytes += area;
    return glyph;
  }
};

FontBook::FontBook(std::string folder) : mCache(std::make_unique<Cache>()), mFolder(std::move(folder)) {
  if (FT_Init_FreeType(&mCache->library) != 0) mCache->library = nullptr;
}

FontBook::~FontBook() {
  // Faces go first: FT_Done_FreeType closes those still open, and closing one after that would
  // touch freed memory. The file bytes are freed later, with mCache.
  for (auto& [id, face] : mCache->faces) FT_Done_Face(face->face);
  for (auto& face : mCache->spareFaces) FT_Done_Face(face->face);
  if (mCache->library) FT_Done_FreeType(mCache->library);
}

bool FontBook::Load(FontId id, const std::string& name) {
  // The first font under an id stays: a second Load returns true without looking at the name.
  if (Knows(id)) return true;
  auto face = mCache->Read(name.find('/') == std::string::npos ? mFolder + "/" + name : name, 0);
  if (!face) return false;
  mCache->faces.emplace_back(id, std::move(face));
  return true;
}

bool FontBook::Knows(FontId id) const {
  return mCache->Find(id) != nullptr;
}

float FontBook::Width(FontId font, float size, std::string_view text) const {
  const Face* face = mCache->FindOrRegular(font);
  if (!face || !(size > 0)) return 0;
  float ems = 0;
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    ems += mCache->FaceFor(*face, character).Advance(character);
  }
  return ems * size;
}

PixelRect FontBook::Draw(const Target& target, FontId font, float size, std::string_view text, float x,
                         float y, float angle, IColor color) {
  constexpr float kFar = 1e5f, kMaxSize = 2000;
  const Face* face = mCache->FindOrRegular(font);
  // Written as what must hold, so that NaN fails too.
  if (!face || !(size > 0.5f && size < kMaxSize) || !(std::abs(x) < kFar && std::abs(y) < kFar)) return {};
  const uint32_t pixel = raster::Premultiplied(color);
  PixelRect covered;

  if (angle != 0) {  // rare: not worth a cache
    // These letters are painted at once, so what waits in the list has to come first or it would
    // cover them. They can't wait themselves, as the next letter overwrites the slot.
    if (target.list) target.list->Run();
    const float radians = angle * 3.14159265f / 180, c = std::cos(radians), s = std::sin(radians);
    const auto fixed = [](float v) { return static_cast<FT_Fixed>(std::lround(v * 65536)); };
    // At 90 degrees c is 0 and s is 1: (1, 0) turns into (0, -1), which is down for FreeType, the
    // way the pen moves below.
    const FT_Matrix turn{fixed(c), fixed(s), fixed(-s), fixed(c)};  // FreeType's y grows upwards
    while (!text.empty()) {
      const char32_t character = TakeCharacter(text);
      const float wholeX = std::floor(x), wholeY = std::floor(y);
      const FT_Vector move{std::lround((x - wholeX) * 64), -std::lround((y - wholeY) * 64)};
      const Face& writes = mCache->FaceFor(*face, character);
      if (Cache::Render(writes, static_cast<int>(std::lround(size * 64)), character, FT_LOAD_NO_HINTING,
                        &turn, move)) {
        const FT_GlyphSlot slot = writes.face->glyph;
        const int left = static_cast<int>(wholeX) + slot->bitmap_left,
                  top = static_cast<int>(wholeY) - slot->bitmap_top;
        const int width = static_cast<int>(slot->bitmap.width), height = static_cast<int>(slot->bitmap.rows);
        if (slot->bitmap.pitch == width) {
          raster::FillMask(target.raster, pixel, slot->bitmap.buffer, width, height, left, top);
        }
        covered = covered.Union({left, top, left + width, top + height});
      }
      // Asked only after painting, since the first question about a character loads it into the
      // same slot.
      const float advance = writes.Advance(character) * size;
      x += advance * c;
      y += advance * s;
    }
    return covered;
  }

  // Never while a layer is drawn: another list may wait for these letters.
  if (target.list && mCache->bytes > kMaxGlyphBytes) {
    // Waiting paints point to the masks that Clear frees.
    target.list->Run();
    mCache->Clear();
  }
  // Taken after the clearing, which would leave it dangling.
  Size& ownGlyphs = mCache->SizeOf(face, size);
  const int baseline = static_cast<int>(NearestPixel(y));
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    const int quarter = static_cast<int>(NearestPixel(x * kPhases));
    // x = 10.3 makes quarter 41, so phase 1 at pixel 10; x = -0.3 makes quarter -1, so phase 3 at
    // pixel -1. Adding kPhases keeps places left of 0 from giving a negative index.
    const int phase = ((quarter % kPhases) + kPhases) % kPhases, whole = (quarter - phase) / kPhases;
    const Face& writes = mCache->FaceFor(*face, character);
    Size& glyphs = &writes == face ? ownGlyphs : mCache->SizeOf(&writes, size);
    const Glyph& glyph = mCache->Ready(glyphs, character, phase);
    if (glyph.width > 0) {
      const int left = whole + glyph.left, top = baseline - glyph.top;
      const PixelRect part{left, top, left + glyph.width, top + glyph.height};
      // Captures copies, not references, since the list may paint after Draw has returned. The
      // mask stays where it is until Clear.
      const auto paint = [pixel, part, mask = glyph.mask.get()](const raster::Target& t) {
        raster::FillMask(t, pixel, mask, part.W(), part.H(), part.l, part.t);
      };
      if (target.list) {
        target.list->Add(part, target.raster.clip, paint);
      } else {
        paint(target.raster);
      }
      covered = covered.Union(part);
    }
    // The pen itself isn't rounded, so the errors of the quarters don't add up along the line.
    x += writes.Advance(character) * size;
  }
  return covered;
}

}  // namespace iplug::igraphics
