/*
 * Writes an SVG anew with only its elements, attributes and text, before anything else has to work
 * with it. The libxml2 reader goes through the drawing node by node, and CleanDrawing copies what
 * it knows into a string, escaping it again on the way. Elements in kLeftOut go with all their
 * content, and embedded data addresses are disabled. Text size and node count are limited; beyond
 * them, or on broken XML, the result is empty and `error` says why.
 */
#include "instrument/media/picture_program/clean_drawing.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include <libxml/xmlreader.h>

#include "instrument/media/pictures/decoders.h"
#include "support/text.h"

namespace {

constexpr size_t kLargestText = 64 << 20;  // entities can make texts longer
// The library takes some 1,800 bytes for each element and up to a quarter of that for each attribute.
constexpr int kMostNodes = 1'600'000;
// An attribute counts 1, so an element with three of them counts 7. The limit allows 400,000 bare
// elements, some 720 MB.
constexpr int kNodesPerElement = 4;
// Compared with the name behind the prefix, so svg:image is left out as well.
constexpr std::string_view kLeftOut[] = {"image", "feImage", "filter", "include", "foreignObject", "script"};

std::string_view View(const xmlChar* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

// The reader gives text with its escapes resolved; copied as it is, a "<" in it would become
// markup.
void Append(std::string& out, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '<':
        out += "&lt;";
        break;
      case '&':
        out += "&amp;";
        break;
      case '"':
        out += "&quot;";
        break;
      default:
        out += c;
    }
  }
}

// Addresses that hold a whole file, also behind the escapes that styles may use.
std::string WithoutData(std::string_view value) {
  std::string text(value);
  if (text.find(':') == std::string::npos) return text;
  std::erase(text, '\\');
  const std::string lower = LowerAscii(text);
  // Both words have four letters, so places found in `lower` stay right in `text`:
  // "DATA:image/png" becomes "none:image/png".
  for (size_t at = 0; (at = lower.find("data:", at)) != std::string::npos; ++at) text.replace(at, 4, "none");
  return text;
}

// Some programs name these two by entities, which the reader leaves alone here.
std::string_view WithoutEntity(std::string_view name, std::string_view value) {
  if (!value.starts_with('&')) return value;
  if (name == "xmlns") return "http://www.w3.org/2000/svg";
  if (name == "xmlns:xlink") return "http://www.w3.org/1999/xlink";
  return value;
}

void AppendStart(std::string& out, xmlTextReader* reader) {
  // Has to be asked before the reader moves to an attribute, where the answer would be no. Such an
  // element gets no end node, so it must be closed here.
  const bool isEmpty = xmlTextReaderIsEmptyElement(reader);
  out += '<';
  out += View(xmlTextReaderConstName(reader));
  while (xmlTextReaderMoveToNextAttribute(reader) == 1) {
    out += ' ';
    const std::string_view name = View(xmlTextReaderConstName(reader));
    out += name;
    out += "=\"";
    Append(out, WithoutData(WithoutEntity(name, View(xmlTextReaderConstValue(reader)))));
    out += '"';
  }
  out += isEmpty ? "/>" : ">";
}

}  // namespace

std::string CleanDrawing(const std::string& svg, std::string& error) {
  const std::unique_ptr<xmlTextReader, decltype(&xmlFreeTextReader)> reader(
      xmlReaderForMemory(svg.data(), static_cast<int>(svg.size()), nullptr, nullptr,
                         XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
      &xmlFreeTextReader);
  std::string out;
  int nodes = 0;
  int more = reader ? xmlTextReaderRead(reader.get()) : -1;
  while (more == 1 && out.size() < kLargestText && nodes < kMostNodes) {
    switch (xmlTextReaderNodeType(reader.get())) {
      case XML_READER_TYPE_ELEMENT:
        if (std::ranges::count(kLeftOut, View(xmlTextReaderConstLocalName(reader.get())))) {
          // This already moves to the next node, and `continue` passes over the read at the end of
          // the loop, which would lose that node.
          more = xmlTextReaderNext(reader.get());  // with all that lies inside
          continue;
        }
        nodes += kNodesPerElement + std::max(xmlTextReaderAttributeCount(reader.get()), 0);
        AppendStart(out, reader.get());
        break;
      case XML_READER_TYPE_END_ELEMENT:
        out += "</";
        out += View(xmlTextReaderConstName(reader.get()));
        out += '>';
        break;
      case XML_READER_TYPE_TEXT:
      case XML_READER_TYPE_CDATA:
      case XML_READER_TYPE_WHITESPACE:
      case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
        Append(out, WithoutData(View(xmlTextReaderConstValue(reader.get()))));
        break;
      // Comments, processing instructions, the document type and entity references are dropped.
      default:
        break;
    }
    more = xmlTextReaderRead(reader.get());
  }
  // 0 means that all was read. 1 means that a limit ended the loop with nodes left, and a negative
  // value that the XML is broken or there was no reader.
  if (more == 0) return out;
  error = more == 1 ? kSvgTooLarge : kNoSvg;
  return "";
}
