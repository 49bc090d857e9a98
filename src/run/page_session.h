#pragma once
#include <deque>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/outline.h"
#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "host/content.h"
#include "host/page_holder.h"

class VylNode;

enum zqPagePropertyFlag : std::uint32_t {
  zqPagePartlyLoaded = 0x1,
  zqPageUserProperties = 0x2,
  zqPageDifficult = 0x4,
  zqPageGraphicsMoved = 0x8,  ///< Its graphics were moved to an artifact.
  /// The tree can be written as it stands and nothing gets hidden. Without it the write-back itself keeps the
  /// order in which the page was painted, at the price of more marked content.
  zqPageOrderEnsured = 0x10,
};

/// One page in memory: between its loading and its write-back. The structure bridge keeps the host's page,
/// its content and the root of the page's tree here.
class zqPageWindow {
 public:
  zqPageWindow(std::int32_t page, const char* name)
      : m_pageIndex(page), m_name(name != nullptr ? name : "") {}
  zqPageWindow(const zqPageWindow&) = delete;
  zqPageWindow& operator=(const zqPageWindow&) = delete;

  CSmartPDPage m_hostPage;
  HostContent m_content = nullptr;  ///< Given back by the bridge.
  VylNode* m_root = nullptr;        ///< Destroyed by the bridge.
  std::int32_t m_pageIndex;         ///< The page count of the document stands for the document itself.
  std::int32_t m_pageCount = 0;     ///< Of the document; 0 is unknown.
  zqTmpStr<char> m_name;
  std::uint32_t m_properties = 0;  ///< zqPagePropertyFlag

  void SetPageProperty(std::uint32_t bits, bool on) {
    m_properties = on ? m_properties | bits : m_properties & ~bits;
  }

  /// The id of an optional-content membership on this page, counted from 1; 0 is none.
  std::uint32_t GetOptionalContentID(HostOCMD membership, bool on);
  HostOCMD GetOCMD(std::uint32_t id) const;
  bool GetOCOn(std::uint32_t id) const;
  std::uint32_t OptionalContentCount() const { return static_cast<std::uint32_t>(m_layers.size()); }
  bool HasOptionalContent() const { return !m_layers.empty(); }
  void ResetOptionalContentIDs();

  struct Clip {
    zqRect rect;
    zqOutline outline;
    HostClip clip;
    bool exact = false;  ///< all of the outline is let through; else that may be too large
  };
  /// Clips are kept by id, counted from 1. Entries never move while the window lives.
  std::uint32_t AddToClipCache(HostClip clip, const zqOutline& outline);
  std::uint32_t CheckClipCache(HostClip clip) const;
  Clip* CheckClipCache(std::uint32_t id);
  void ClearClipCache();
  /// What is known of the clip that ends with an element.
  struct ClipEnd {
    std::uint32_t id;
    std::int32_t count;  ///< Its elements.
    bool hasPaths;
  };
  std::unordered_map<HostElem, ClipEnd> m_clipEnds;

 private:
  struct Layer {
    HostOCMD membership;
    bool on;
  };
  std::vector<Layer> m_layers;
  std::unordered_map<HostOCMD, std::uint32_t> m_layerIds;
  std::deque<Clip> m_clips;
  std::unordered_map<HostClip, std::uint32_t> m_clipIds;
};

/// The consecutive pages that are in memory at once, and which of them is the current one.
class zqPageSession {
 public:
  /// Never shrinks.
  bool SetPageWindowSize(std::uint32_t count);
  std::uint32_t GetPageWindowSize() const { return m_capacity; }
  /// Makes the page before the first held one, or after the last, the current window; null when there is no
  /// room or the page is no neighbour.
  zqPageWindow* AcquireWindow(std::int32_t page, const char* name);
  /// Only the first and the last page may go.
  bool ReleaseWindow(std::int32_t page);
  /// Page -1 is the current one.
  zqPageWindow* GetPageWindow(std::int32_t page) const;
  zqPageWindow* SetCurrentWindow(std::int32_t page);
  zqPageWindow* GetNthPageWindow(std::uint32_t n) const {
    return n < m_windows.size() ? m_windows[n].get() : nullptr;
  }
  zqPageWindow* GetFirstPageWindow() const { return GetNthPageWindow(0); }
  zqPageWindow* GetLastPageWindow() const { return m_windows.empty() ? nullptr : m_windows.back().get(); }
  std::uint32_t GetCount() const { return static_cast<std::uint32_t>(m_windows.size()); }
  /// -1 when none is held.
  std::int32_t GetFirstPage() const { return m_windows.empty() ? -1 : m_windows.front()->m_pageIndex; }

 private:
  std::uint32_t m_capacity = 1;
  zqPageWindow* m_current = nullptr;
  std::deque<std::unique_ptr<zqPageWindow>> m_windows;
};
