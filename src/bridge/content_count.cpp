/*
 * Walks a page content through hostFindElement and adds characters, path pieces, images and forms
 * to the caller's VylContentCount. A long path is read only in part: countPath fetches at most
 * kWordsRead words, and CountPathPieces scales what it finds there up to the full length. The
 * counts are sums, so one record can collect several contents.
 */
#include "bridge/content_count.h"

#include <algorithm>

#include "foundation/ping.h"
#include "host/content_walk.h"

namespace {

constexpr std::int32_t kWordsRead = 256;

void countPath(HostElem path, VylContentCount& count) {
  std::int32_t words[kWordsRead];
  // Without a buffer the call yields the size in bytes, so it is divided into words before the
  // clamp.
  const std::int32_t all = HostPathElemGetData(path, nullptr, 0) / std::int32_t{sizeof words[0]};
  const std::int32_t given = std::clamp(all, 0, kWordsRead);
  HostPathElemGetData(path, words, given * std::int32_t{sizeof words[0]});
  CountPathPieces(words, given, all, count);
}

}  // namespace

void CountPathPieces(const std::int32_t* words, std::int32_t given, std::int32_t all,
                     VylContentCount& count) {
  if (given <= 0) return;
  std::int64_t pieces = 0, curvedPieces = 0;
  bool open = false, curved = false;
  const auto endPiece = [&] {
    pieces += open;
    curvedPieces += open && curved;
    open = curved = false;
  };
  std::int32_t size = 1;
  for (std::int32_t i = 0; i < given; i += size) {
    const std::int32_t code = words[i];
    if (code < kHostMoveTo || code > kHostClosePath) continue;
    size = kHostPathWords[code];
    if (code == kHostMoveTo) {
      endPiece();
    } else if (code == kHostClosePath) {
      ++pieces;
    } else {
      open = true;
      curved = curved || (code != kHostLineTo && code != kHostRectangle);
    }
  }
  endPiece();
  if (given < all) {
    // The factor is in sixteenths to keep a fraction in integers: with 384 words of which 256 are
    // given it is 24, and 10 pieces become 240 >> 4 = 15.
    const std::int64_t sixteenths = std::int64_t{16} * all / given;
    pieces = pieces * sixteenths >> 4;
    curvedPieces = curvedPieces * sixteenths >> 4;
  }
  count.pathPieces += pieces;
  count.curvedPieces += curvedPieces;
}

void CountContents(HostContent content, VylContentCount& count) {
  hostFindElement(content, [&](HostElem element, std::int32_t type) {
    zqIterCB::Ping(false);
    switch (type) {
      case kHostElemText:
        count.text += HostTextElemCountChars(element);
        break;
      case kHostElemPath:
        countPath(element, count);
        break;
      case kHostElemImage:
        ++count.images;
        break;
      case kHostElemForm:
        ++count.forms;
        break;
      default:
        break;
    }
    return false;
  });
}
