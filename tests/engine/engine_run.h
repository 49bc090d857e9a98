/*
 * Lets tests run the engine over small PDF documents with a script whose passes all call one
 * source, the Worker, which does what a function set by the test says. Pages() writes the objects
 * of such a document, an EngineRun opens a session over it, and its Caller part gathers the
 * messages and decides when to cancel. Tests built on Engine get the tables and sources installed
 * first. The worker's function and the options are static and shared by all runs, so they are set
 * before a run and reset after each test.
 */
#pragma once
#include <gtest/gtest.h>

#include <functional>

#include "engine/factory.h"
#include "engine/script.h"
#include "engine/struct_data.h"
#include "headless/document/objects.h"
#include "headless/install.h"
#include "host/atoms.h"
#include "ks/catalogue.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "run/session.h"
#include "tests/headless/written_pdf.h"

// Runs of the engine over small documents, with one knowledge source that does what the test says.

/// Does what the test says.
class Worker : public zqKS {
 public:
  using Work = std::function<bool(Worker&, zqCSO*)>;
  // Claiming changes to all types in each slot keeps the permissions of a pass from ruling the
  // worker out, and the run options let it work on pages that would otherwise be passed over, such
  // as difficult ones.
  Worker(uint32_t on, uint32_t except) : zqKS(on, except) {
    m_changes.fill(zqAllTypes);
    m_runOptions = zqRunOnPartlyLoaded | zqRunOnUserProperties | zqRunOnDifficult;
  }
  const char* Name() override { return "Worker"; }
  // Without a function the worker reports success and changes nothing, so a script can run through
  // untouched.
  bool Process(zqCSO* object) override { return !work || work(*this, object); }
  // Static because the factory makes the worker from kSources, and a test has no instance to which
  // it could hand its function.
  static inline Work work;
};

// The name has to agree with the "run Worker" lines of kScript.
inline constexpr zqKSMaker kSources[] = {{"Worker", &zqMakeKS<Worker>}};

/// All passes consist of the worker.
inline constexpr const char* kScript =
    "start Standard Initial pass\n run Worker\nstart Standard Reload pass\n run Worker\n"
    "start Standard Interactive pass\n run Worker\nstart Standard Final pass\n run Worker\n"
    "start Standard Document pass\n run Worker\n";

// The length counts the data alone, without the line breaks round it: "q Q" gives /Length 3.
inline std::string Stream(const std::string& data) {
  return "<< /Length " + std::to_string(data.size()) + " >> stream\n" + data + "\nendstream";
}

/// Each page says its number, from 0. The contents of one can be given.
inline std::vector<std::string> Pages(int count, int other = -1, const std::string& contents = {}) {
  // Objects are numbered from 1 by their place in the vector: catalogue, page tree, font, and then
  // two for each page. Page i is object 4 + 2i and its contents are 5 + 2i, so two pages give the
  // kids "4 0 R 6 0 R ". CheckPages counts on the same numbers, so an object added in front shifts
  // them all.
  std::string kids;
  for (int i = 0; i < count; ++i) kids += std::to_string(4 + 2 * i) + " 0 R ";
  std::vector<std::string> objects{"<< /Type /Catalog /Pages 2 0 R >>",
                                   "<< /Type /Pages /Kids [" + kids + "] /Count " + std::to_string(count) +
                                       " /MediaBox [0 0 200 100] /Resources << /Font << /F1 3 0 R >> >> >>",
                                   "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"};
  for (int i = 0; i < count; ++i) {
    const std::string content = std::to_string(5 + 2 * i) + " 0 R";
    objects.push_back("<< /Type /Page /Parent 2 0 R /Contents " + content + " >>");
    // The given contents replace the whole object, dictionary included, so they must be complete,
    // as Stream() returns them. The default of -1 matches no page.
    objects.push_back(i == other ? contents
                                 : Stream("BT /F1 12 Tf 9 50 Td (Page " + std::to_string(i) + ") Tj ET"));
  }
  return objects;
}

/// Whoever started the run, and hears of it until its end.
struct Caller {
  // Messages by name: "IDS_ERR_USER_CANCEL.".
  char error[kMessageSize] = "";
  char warning[kMessageSize] = "";
  std::vector<std::string> shown;
  // Compared with the number of messages shown so far: 2 cancels at the first question after the
  // second message, 0 at the first question of all, and a negative number not at all.
  int cancelAt = -1;  ///< the message at which the user cancels
};

// Caller has to stay the first base. Bases are built in the order of this list and destroyed in
// the opposite one, so the vector of messages exists before zqStructData can report anything and
// until it is gone.
class EngineRun : public Caller, public zqStructData {
 public:
  explicit EngineRun(HostDoc document, zqRecognitionMode mode = zqModeTag, uint32_t flags = 0x209,
                     const char* script = kScript, const zqStructLibProcessCallbacks* callbacks = nullptr)
      : zqStructData(Options(this, flags), mode) {
    const char* problem = nullptr;
    EXPECT_EQ(options.success, 1);
    EXPECT_TRUE(m_script->SetText(script, problem)) << problem;
    if (callbacks != nullptr) RegisterForProcessCallBacks(*callbacks);
    // The script and the callbacks are in place before the document is opened. The result is kept
    // and not asserted, so that a test can also expect a failure and look at the error.
    initialized = InitializeDoc(document, error);
  }
  using zqStructData::HasStatus;
  using zqStructData::m_bridge;
  using zqStructData::SetStatus;

  bool initialized = false;
  /// What a test adds to the options of the runs that it makes.
  static inline zqStructLibOptions options;

 private:
  // Static, since it is called while the bases are still being built. It fills the shared options,
  // so a second run puts its own caller in place of the first one's.
  static zqStructLibOptions* Options(Caller* caller, uint32_t flags) {
    options.optionFlags = flags;
    // The pointer is stored as a Caller*, and the procedures below cast it back to exactly that.
    // With two bases, the address of another part of the object need not be the same.
    options.resourceData = options.feedbackData = options.cancelData = caller;
    // A test may set its own procedure for texts beforehand, and it is kept. The other two are set
    // anew for each run.
    if (options.resourceProc == nullptr) {
      options.resourceProc = [](void*, int32_t index, char* text) {
        SL_SafeStrCpy(text, kStringKeys[index]);
      };
    }
    options.feedbackProc = [](void* caller, int32_t, char* text) {
      static_cast<Caller*>(caller)->shown.emplace_back(text);
    };
    options.cancelProc = [](void* caller) -> uint16_t {
      const Caller& c = *static_cast<Caller*>(caller);
      return c.cancelAt >= 0 && static_cast<int>(c.shown.size()) >= c.cancelAt;
    };
    return &options;
  }
};

class Engine : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    zqKSFactory::Add(kSources);
    zqKSFactory::Add(zqKSCatalogue());
  }
  // Without this the next test would start with the function and the options of this one.
  void TearDown() override {
    Worker::work = nullptr;
    EngineRun::options = {};
    zqKSFactory::Remove(kSources);
  }
};

/// Puts what is on a page into a paragraph, once.
inline bool MakeParagraph(Worker& worker, zqCSO* root) {
  // kScript calls the worker in five passes, and only the first may build the paragraph. The
  // others report success, as false would count as a failure.
  if (worker.PassType() != zqPassStandardInitial) return true;
  // Put in front, the paragraph has all other kids of the root behind it. Each Append below takes
  // the next one out of that row, which ends the loop once none is left.
  auto* const paragraph = new zqParagraph("P", true);
  if (!root->Prepend(paragraph)) return false;
  worker.SetConfidence(*paragraph, 90);
  while (zqCSO* next = paragraph->Next()) paragraph->Append(next);
  return true;
}

/// Every page is either as it was, or its marked content belongs to elements of the structure tree. Adds up
/// the latter.
inline void CheckPages(const OpenDocument& document, int& tagged) {
  // Works for documents made by Pages() only, where the catalogue is object 1. The checks with
  // ASSERT leave the function at once, so after such a failure the later pages are not looked at.
  const ObxObj root = entry(document.object(1), "StructTreeRoot");
  for (int page = 0; page < HostDocGetPageCount(document.doc); ++page) {
    const ObxObj dict = document.object(4 + 2 * page);
    const std::string content = headless::decodedData(headless::toLibrary(entry(dict, "Contents")));
    EXPECT_NE(content.find("Page " + std::to_string(page)), content.npos) << content;
    int marks = 0;
    for (size_t at = content.find("/MCID"); at != content.npos; at = content.find("/MCID", at + 1)) ++marks;
    if (marks == 0) continue;
    ++tagged;
    ObxObj elements{};
    ASSERT_EQ(HostObjGetType(entry(dict, "StructParents")), kHostInteger);
    ASSERT_TRUE(HostNumTreeGet(HostNumTreeFromObj(entry(root, "ParentTree")),
                               HostObjGetInteger(entry(dict, "StructParents")), &elements));
    // The parent tree holds an array for the page, indexed by the number of the mark, so its
    // length must equal the count of marks in the contents.
    ASSERT_EQ(HostArrayGetLength(elements), marks);
    for (int i = 0; i < marks; ++i) {
      ObxObj up = HostArrayGet(elements, i);
      // Climbs from parent to parent up to the root of the structure tree. The limit of nine steps
      // ends the climb even if the parents form a ring, and the check below then fails.
      for (int level = 0; level < 9 && HostObjGetType(up) == kHostDict && !HostObjEqual(up, root); ++level)
        up = entry(up, "P");
      EXPECT_TRUE(HostObjEqual(up, root)) << "page " << page << ", mark " << i;
    }
  }
}
