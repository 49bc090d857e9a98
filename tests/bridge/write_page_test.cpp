/*
 * Runs the way back from loaded node trees into the document. Writing loads a page or the whole
 * document, lets the service update or replace it, and reads the result from the PDF objects as
 * structure, as content or as a sketch of the painting. An updated page lands below a PageRoot,
 * and the document pass merges these roots into one tree, while replacing a page works within the
 * existing tree. Caller covers the mode in which callbacks receive the result and the document
 * stays as it was.
 */
#include <algorithm>

#include "bridge/page_marks.h"
#include "host/object_read.h"
#include "run/quor_utils.h"
#include "tests/bridge/loaded_tree.h"

namespace {

using Objects = std::vector<std::pair<int, std::string>>;

// Pages are named in two ways: Write and Replace take an index, so 0 is the first page, while
// Content and Painted take the object number, which is 3 for that same page.
class Writing : public BridgeRun {
 public:
  explicit Writing(const Objects& others = {}) : BridgeRun(others) {}

  /// The flags are for the nodes of elements.
  bool Write(std::int32_t page, std::uint32_t flags = 0) {
    VylNode* const root = Load(page);
    if (root == nullptr) return false;
    // The flags go in between loading and updating because UpdatePage works on the nodes that were
    // loaded.
    mark(*root, flags);
    return service->UpdatePage(page, 0);
  }
  bool Replace(std::int32_t page) { return Load(page) != nullptr && service->ReplacePage(page); }
  /// What recognition does first: only what was written with a page stays.
  bool WriteDocument() {
    VylNode* const root = LoadDocument();
    for (auto *kid = root->m_kids.Head(), *next = kid; kid != nullptr; kid = next) {
      // Read first, since merging or deleting the kid ends its place in the list.
      next = kid->Next();
      auto* node = static_cast<VylNode*>(kid);
      if (node->GetLabel(false) == name("PageRoot"))
        root->MergeKid(node);
      else
        delete node;
    }
    return service->UpdateDocument(true);
  }

  std::string Structure() const {
    std::string text;
    ObxObj root;
    if (!HostStructTreeGetRoot(doc, &root)) return "none";
    // The kids are printed by object number, so they have to be indirect objects.
    for (std::int32_t i = 0; i < StructElemGetNumKids(root); ++i)
      text += (i > 0 ? " " : "") + shape(HostObjGetID(PDSElementGetKidPrivate(root, i)));
    return text;
  }

  std::string Content(int page) const {
    return headless::decodedData(headless::toLibrary(entry(object(page), "Contents")));
  }
  /// The strings that the page shows and its marked content, in the order of painting.
  std::string Painted(int page) const {
    // The scan knows a few patterns only: "BDC (A) Tj EMC " gives "[A]", and a fill gives "#".
    // Operators count only with a space behind them. A string ends at the first closing
    // parenthesis, so the shown texts must be closed and hold no parentheses, and strings in
    // property lists are picked up too.
    std::string text;
    const std::string content = Content(page);
    for (std::size_t at = 0; at < content.size(); ++at) {
      if (content[at] == '(') {
        const std::size_t end = content.find(')', at);
        text += content.substr(at + 1, end - at - 1);
        at = end;
      } else if (content.compare(at, 4, "EMC ") == 0) {
        text += ']';
      } else if (content.compare(at, 4, "BDC ") == 0 || content.compare(at, 4, "BMC ") == 0) {
        text += '[';
      } else if (content.compare(at, 3, " f ") == 0) {
        text += "#";
      }
    }
    return text;
  }

 private:
  static void mark(VylNode& node, std::uint32_t flags) {
    // Adds to the flags a node already has; nodes of other kinds are passed through to reach
    // elements below them.
    if (node.m_contentKind == VylCntStructElem) node.m_flags |= flags;
    for (auto* kid = node.m_kids.Head(); kid != nullptr; kid = kid->Next())
      mark(static_cast<VylNode&>(*kid), flags);
  }
};

// The space at the end separates joined pieces, and Painted needs it to see the "EMC ".
std::string text(const char* tag, int mcid, const char* shown) {
  return std::string(tag) + " <</MCID " + std::to_string(mcid) + ">> BDC BT /F1 9 Tf 9 9 Td (" + shown +
         ") Tj ET EMC ";
}

// Mark 0 and the link's kids move to new elements below the first PageRoot. The old paragraph
// keeps "4:0", its part on the other page, and the old link stays behind empty. A second, empty
// PageRoot is there although only one page was written.
TEST(WritePage, MovesItsStructureBelowAPageRootAndLeavesOthersAlone) {
  Writing run;
  ASSERT_TRUE(run.Write(0));
  // The old elements lose this page alone; the paragraph goes on on the other one.
  EXPECT_EQ(run.Structure(), "Document(P(4:0) Link P(1)) PageRoot(Document(P(0) Link(1 @7))) PageRoot");
  EXPECT_EQ(run.Painted(3), "[begins][here]");
  EXPECT_EQ(run.Painted(4), "[ends][Two]");
  // Starts at 1 so that the expected 0 has to come from the call.
  std::uint32_t revision = 1;
  EXPECT_TRUE(PDPagePreviousProcessed(CSmartPDPage(HostDocAcquirePage(run.doc, 0)).page, revision));
  EXPECT_EQ(revision, 0U);

  // Again, and nothing changes.
  const std::string once = run.Structure(), content = run.Content(3);
  ASSERT_TRUE(run.Write(0));
  EXPECT_EQ(run.Structure(), once);
  EXPECT_EQ(run.Content(3), content);
}

TEST(WritePage, AnErrorLeavesThePageWithItsContentAndItsTags) {
  Writing run;
  const std::string structure = run.Structure(), parents = run.parents();
  // The stream object is compared, not its text, so a new stream with equal content would show as
  // well.
  const ObxObj contents = entry(run.object(3), "Contents");
  VylNode* const root = run.Load(0);
  ASSERT_NE(root, nullptr);
  // Walks back from the rightmost descendant to the last text, so that the nodes before it are in
  // order when the failure comes.
  VylNode* last = root->FindRightMostDescendant();
  while (last->m_contentKind != VylCntText) last = static_cast<VylNode*>(last->Prev());
  last->m_element->m_last = 99;  // runs that the text does not have: the host raises an error half-way
  EXPECT_FALSE(run.service->UpdatePage(0, 0));
  EXPECT_EQ(run.service->Status(), VylInternalFailure);
  EXPECT_TRUE(HostObjEqual(entry(run.object(3), "Contents"), contents));
  EXPECT_EQ(run.parents(), parents);
  // The two PageRoots remain but are empty. The old elements still own their content, and the page
  // does not count as processed.
  EXPECT_EQ(run.Structure(), structure + " PageRoot PageRoot");
  std::uint32_t revision = 0;
  EXPECT_FALSE(PDPagePreviousProcessed(CSmartPDPage(HostDocAcquirePage(run.doc, 0)).page, revision));
  // The error is cleared before the retry, and Write loads the page again instead of going on with
  // the changed node.
  QuorUtils::ClearQuorvelError();
  EXPECT_TRUE(run.Write(0));
}

/// Structure and painting do not agree on the order.
struct OrderCase {
  const char* what;
  std::string content;
  const char* kids;
  // In the notation of Painted: "[A][#][B]" is a marked text, an artifact with a filled box and
  // another marked text.
  const char* painted;
};

TEST(WritePage, KeepsTheOrderOfPainting) {
  const std::string box = "/Artifact BMC 1 g 0 0 99 99 re f EMC ";
  // The order of painting decides what covers what, so it must not follow /K. In the second case
  // the element reads C, B, A while the page still paints A, B, C. In the first, one mark around
  // both A and B would have to take in the box or move past it.
  const OrderCase cases[] = {
      {"a box between two texts of one paragraph", text("/P", 0, "A") + box + text("/P", 1, "B"), "[0 1]",
       "[A][#][B]"},
      {"read backwards", text("/P", 0, "A") + text("/P", 1, "B") + text("/P", 2, "C"), "[2 1 0]",
       "[A][B][C]"},
      {"neighbours stay apart", text("/P", 0, "A") + text("/P", 1, "B"), "[0 1]", "[A][B]"},
  };
  for (const OrderCase& each : cases) {
    SCOPED_TRACE(each.what);
    // The list under key 0 has three slots for element 12, enough for each case; with two marks
    // the last slot is unused.
    Writing run({{5, TaggedPdf::stream(each.content)},
                 {3, "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 5 0 R >>"},
                 {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K " + std::string(each.kids) + " >>"},
                 {13, "<< /S /Link /P 11 0 R >>"},
                 {15, "<< /Nums [0 [12 0 R 12 0 R 12 0 R] 1 [12 0 R 14 0 R]] >>"}});
    ASSERT_TRUE(run.Write(0));
    EXPECT_EQ(run.Painted(3), each.painted);
    // Replacing starts from the content that Write has just produced and has to keep the same
    // order.
    ASSERT_TRUE(run.Replace(0));
    EXPECT_EQ(run.Painted(3), each.painted);
  }
}

TEST(WritePage, TextsOfElementsAndOfMarkedContentSurvive) {
  Writing run(
      {{5,
        TaggedPdf::stream("/P <</MCID 0>> BDC /Span <</ActualText (fi)>> BDC BT /F1 9 Tf (x) Tj ET EMC EMC")},
       {3, "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 5 0 R >>"},
       {12,
        "<< /S /Figure /P 11 0 R /Pg 3 0 R /K 0 /Alt (A map) /E (scale) /A [<< /O /Layout /BBox [1 2 3 4] >> "
        "<< /O /UserProperties /P [<< /N (scale) /V (1:50) >>] >>] >>"}});
  ASSERT_TRUE(run.Write(0));
  // The text is expected in octal escapes: 146 is 102, the letter "f", and 151 is 105, the letter
  // "i".
  EXPECT_NE(run.Content(3).find("/ActualText (\\146\\151)"), std::string::npos) << run.Content(3);
  // Found through the parent tree, because the written element is a new object and not 12.
  const ObxObj element = OwnerOf(run.object(3), 0);
  EXPECT_EQ(hostString(entry(element, "Alt")), "A map");
  EXPECT_EQ(hostString(entry(element, "E")), "scale");
  ObxObj attributes;
  ASSERT_TRUE(PDSElementFindAttrObj(element, name("Layout"), &attributes));
  EXPECT_EQ(hostArrayLength(entry(attributes, "BBox")), 4);
  ASSERT_TRUE(PDSElementFindAttrObj(element, name("UserProperties"), &attributes));
  EXPECT_EQ(hostString(entry(HostArrayGet(entry(attributes, "P"), 0), "V")), "1:50");
}

TEST(WritePage, KeysOfTagsThatAreGoneLeadToNoNewElement) {
  // The tree knows the key 7 alone; the next ones to be given out are those that these objects still have.
  const std::string form = "<< /Type /XObject /Subtype /Form /BBox [0 0 9 9] /Length 0 ";
  // The first page has no key and needs one, and behind 7 comes 8. Page object 4, annotation 7 and
  // form 8 still carry 8 and would then lead to the new elements, so their keys have to go even
  // though they are not on the written page. Form 8 lists itself among its resources, and 9 is
  // listed only there, so the search must go down into forms and still end.
  Writing run(
      {{3, "<< /Type /Page /Parent 2 0 R /Contents 5 0 R >>"},
       {4,
        "<< /Type /Page /Parent 2 0 R /StructParents 8 /Annots [7 0 R] "
        "/Resources << /XObject << /X 8 0 R /Y 16 0 R >> >> >>"},
       {7, "<< /Type /Annot /Subtype /Watermark /Rect [0 0 9 9] /StructParent 8 >>"},
       {8,
        form + "/StructParents 8 /Resources << /XObject << /X 8 0 R /Z 9 0 R >> >> >> stream\n\nendstream"},
       {9, form + "/StructParent 9 >> stream\n\nendstream"},
       {16, form + "/StructParent 7 >> stream\n\nendstream"},
       {11, "<< /S /Figure /P 10 0 R /Pg 4 0 R /K << /Type /OBJR /Obj 16 0 R >> >>"},
       {15, "<< /Nums [7 11 0 R] >>"}});
  ASSERT_TRUE(run.Write(0));
  for (const int object : {4, 7, 8, 9})
    for (const char* key : {"StructParent", "StructParents"})
      EXPECT_TRUE(isNull(entry(run.object(object), key))) << object << key;
  // Key 7 has an entry in the tree, so it stays.
  EXPECT_EQ(hostInteger(entry(run.object(16), "StructParent")), 7);
}

TEST(ReplacePage, AParagraphOverTwoPagesKeepsBoth) {
  Writing run;
  const std::string before = run.Structure();
  // The paragraph has a mark on each page. Replacing either one must leave the mark of the other
  // in place, so both are tried in turn.
  ASSERT_TRUE(run.Replace(1));
  EXPECT_EQ(run.Structure(), before);
  EXPECT_EQ(run.Painted(4), "[ends][Two]");
  ASSERT_TRUE(run.Replace(0));
  EXPECT_EQ(run.Structure(), before);
}

TEST(ReplacePage, TextKeepsItsPlaceBesideAnElementThatOnlyTheDocumentHas) {
  Writing run({{11, "<< /S /Document /P 10 0 R /K [12 0 R 14 0 R] >>"},
               {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K [0 16 0 R << /Type /MCR /Pg 4 0 R /MCID 0 >>] >>"},
               {13, "<< /S /Link /P 16 0 R /Pg 3 0 R /K [1 << /Type /OBJR /Obj 7 0 R >>] >>"},
               {16, "<< /S /Span /P 12 0 R /K 13 0 R >>"}});
  const std::string before = run.Structure();
  EXPECT_EQ(before, "Document(P(0 Span(Link(1 @7)) 4:0) P(1))");
  VylNode* const root = run.Load(0);
  ASSERT_NE(root, nullptr);
  // Below the root stand the Document and then the paragraph. The tree covers the first page
  // alone, so "4:0" has no node and the Span is the paragraph's last kid.
  auto* const paragraph = static_cast<VylNode*>(static_cast<VylNode*>(root->m_kids.Head())->m_kids.Head());
  auto* span = static_cast<VylNode*>(paragraph->m_kids.Tail());
  ASSERT_EQ(span->GetLabel(false), name("Span"));
  // Dissolves the Span among the nodes, while the document still has it. ReplacePage has to leave
  // mark 0 before it and "4:0" behind it.
  paragraph->MergeKid(span);
  ASSERT_TRUE(run.service->ReplacePage(0));
  EXPECT_EQ(run.Structure(), before);
}

TEST(WriteDocument, PutsThePagesTogether) {
  Writing run;
  ASSERT_TRUE(run.Write(0));
  ASSERT_TRUE(run.Write(1));
  ASSERT_TRUE(run.WriteDocument());
  // The paragraph over two pages comes back as two elements. Each has the page of its mark as its
  // own, so both marks print as a plain 0.
  EXPECT_EQ(run.Structure(), "Document(P(0) Link(1 @7) P(0) P(1))");
  EXPECT_TRUE(isNull(entry(run.object(3), "PieceInfo")));
}

TEST(WriteDocument, TextOfOneElementIsMarkedOnce) {
  Writing run;
  ASSERT_TRUE(run.Write(0) && run.Write(1) && run.WriteDocument());
  const ObxObj link = OwnerOf(run.object(3), 1), paragraph = OwnerOf(run.object(3), 0);
  // Moves mark 1 from the link to the paragraph as a full reference with its page. Both belong to
  // the same page, so the kid is shortened and prints as "P(0 1)".
  const ObxObj mark = HostObjNewDict(run.store(), 1, 3);
  HostDictPut(mark, name("Type"), HostObjNewName(run.store(), 0, name("MCR")));
  HostDictPut(mark, name("MCID"), HostObjNewInteger(run.store(), 0, 1));
  HostDictPut(mark, name("Pg"), run.object(3));
  ASSERT_TRUE(StructElemRemoveNthKid(link, 0));
  StructElementAddKidAt(paragraph, mark, 1);
  EXPECT_EQ(run.Structure(), "Document(P(0 1) Link(@7) P(0) P(1))");

  // Marks 0 and 1 are neighbours on the page and now have one owner, so they become a single
  // sequence and mark 1 loses its slot's owner. The neighbours on the second page belong to
  // different elements and stay apart.
  run.service->JoinMarkedContent();
  EXPECT_EQ(run.Structure(), "Document(P(0) Link(@7) P(0) P(1))");
  EXPECT_EQ(run.Painted(3), "[beginshere]");
  EXPECT_EQ(run.Painted(4), "[ends][Two]");
  EXPECT_TRUE(isNull(OwnerOf(run.object(3), 1)));
}

TEST(WriteDocument, GivesEachNoteAnIdOfItsOwn) {
  Writing run({{12, "<< /S /Note /P 11 0 R /Pg 3 0 R /K [0 << /Type /MCR /Pg 4 0 R /MCID 0 >>] >>"},
               {14, "<< /S /Note /P 11 0 R /Pg 4 0 R /K 1 /ID (Note2) >>"}});
  ASSERT_TRUE(run.Write(0) && run.Write(1) && run.WriteDocument());
  ObxObj root;
  ASSERT_TRUE(HostStructTreeGetRoot(run.doc, &root));
  const ObxObj document = PDSElementGetKidPrivate(root, 0);
  // Kid 1 is the link. The first note was split by page into kids 0 and 2, which have no ID yet:
  // the first gets Note1, Note2 is already taken by kid 3, and so the other gets Note3. The 5
  // below is the length of such an ID.
  for (const auto& [kid, id] : {std::pair{0, "Note1"}, {2, "Note3"}, {3, "Note2"}}) {
    const ObxObj note = PDSElementGetKidPrivate(document, kid);
    EXPECT_EQ(hostString(entry(note, "ID")), id);
    ObxObj found;
    EXPECT_TRUE(HostStructTreeRootFindByID(root, id, 5, &found) && HostObjEqual(found, note)) << id;
  }
}

// The /Length of 46 for XObject 8 is twice the 23 characters of "/P <</MCID 0>> BDC EMC " and has
// to change with that content.
TEST(WriteDocument, KeepsTagsOfWhatNoPageHasANodeFor) {
  // A form XObject with a paragraph inside, and one more in it that goes on outside; a watermark that is
  // tagged.
  Writing run(
      {{3,
        "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 5 0 R /Annots [7 0 R] "
        "/Resources << /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> "
        "/XObject << /X 8 0 R >> >> >>"},
       {5, TaggedPdf::stream("/X Do " + text("/P", 0, "page"))},
       {7, "<< /Type /Annot /Subtype /Watermark /Rect [0 0 9 9] /P 3 0 R /StructParent 2 >>"},
       {8,
        "<< /Type /XObject /Subtype /Form /BBox [0 0 99 99] /StructParents 3 /Length 46 >> stream\n"
        "/P <</MCID 0>> BDC EMC /P <</MCID 1>> BDC EMC \nendstream"},
       {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K [<< /Type /MCR /Stm 8 0 R /MCID 0 >> 0] >>"},
       {13, "<< /S /Annot /P 11 0 R /Pg 3 0 R /K << /Type /OBJR /Obj 7 0 R >> >>"},
       {14, "<< /S /P /P 11 0 R /Pg 3 0 R /K << /Type /MCR /Stm 8 0 R /MCID 1 >> >>"},
       {15, "<< /Nums [0 [12 0 R] 2 13 0 R 3 [12 0 R 14 0 R] 4 16 0 R] >>"},
       {9,
        "<< /Type /XObject /Subtype /Form /BBox [0 0 9 9] /StructParent 4 /Length 0 >> stream\n\nendstream"},
       {11, "<< /S /Document /P 10 0 R /K [12 0 R 13 0 R 14 0 R 16 0 R] >>"},
       {16, "<< /S /Figure /P 11 0 R /Pg 3 0 R /K << /Type /OBJR /Obj 9 0 R >> >>"}});
  // The second pass starts from what the first has written, and each pass writes the page twice.
  // Tags without a node have to survive repetition, not just the first run.
  for (int pass = 0; pass < 2; ++pass) {
    SCOPED_TRACE(pass);
    ASSERT_TRUE(run.Write(0, VylNodeKeepEmpty));
    ASSERT_TRUE(run.Write(0, VylNodeKeepEmpty));
    ASSERT_TRUE(run.WriteDocument());
    // "3:0" is mark 0 inside the XObject, with a reference that names page object 3, and the bare
    // 0 is the mark on the page itself. The numbers are equal, so only the separate lists of page
    // and XObject keep them apart.
    EXPECT_EQ(run.Structure(), "Document(P(3:0 0) Annot(@7) P(3:1) Figure(@9))");
    ObxObj root;
    ASSERT_TRUE(HostStructTreeGetRoot(run.doc, &root));
    const ObxObj document = PDSElementGetKidPrivate(root, 0);
    // The XObject has a list of its own, reached by the key in its stream dictionary. Slot 0 is
    // the paragraph that goes on outside, slot 1 the one that lies wholly inside.
    const ObxObj owners =
        GetParentTreeEntryForContainer(HostStreamGetDict(run.object(8)), SL_Atoms::StructParents_K);
    ASSERT_EQ(hostArrayLength(owners), 2);
    EXPECT_TRUE(HostObjEqual(HostArrayGet(owners, 0), PDSElementGetKidPrivate(document, 0)));
    EXPECT_TRUE(HostObjEqual(HostArrayGet(owners, 1), PDSElementGetKidPrivate(document, 2)));
    // The page's own list is not touched by the numbers of the XObject.
    EXPECT_TRUE(HostObjEqual(OwnerOf(run.object(3), 0), PDSElementGetKidPrivate(document, 0)));
  }
  ASSERT_TRUE(run.Replace(0));
  EXPECT_NE(run.Structure().find("Annot(@7)"), std::string::npos);
  EXPECT_NE(run.Structure().find("Figure(@9)"), std::string::npos);
}

TEST(WriteDocument, APageThatWasNotWrittenKeepsItsTagsInTheirPlace) {
  Writing run;
  ASSERT_TRUE(run.Write(1));
  ASSERT_TRUE(run.WriteDocument());
  EXPECT_EQ(run.Structure(), "Document(P(0) Link(1 @7) P(0) P(1))");
  // The owner is still object 12 itself, not a copy. Its part on the written page became an
  // element of its own, which makes four kids.
  EXPECT_TRUE(HostObjEqual(OwnerOf(run.object(3), 0), run.object(12)));
}

/// A caller who wants the structure in memory, and writes down what he is told.
struct Caller {
  static Caller& of(void* client) { return *static_cast<Caller*>(client); }

  zqStructLibProcessCallbacks Callbacks() {
    zqStructLibProcessCallbacks calls{};
    // The callbacks find their way back through this pointer, so the Caller has to stay where it
    // is while they are in use.
    calls.client = this;
    // Answers from what addContainer has noted; null means that the element has no container yet.
    calls.currentContainer = [](const ObxObj* element, void* client) -> HostElem {
      const auto found = of(client).containers.find(*element);
      return found == of(client).containers.end() ? nullptr : found->second;
    };
    calls.addContainer = [](const ObxObj* element, HostElem container, std::int32_t, void* client) {
      of(client).log += "[";
      of(client).containers[*element] = container;
    };
    calls.addObject = [](const ObxObj*, const ObxObj* object, std::int32_t, void* client) {
      of(client).log += "@" + std::to_string(HostObjGetID(*object));
    };
    calls.addElement = [](const ObxObj*, const ObxObj*, std::int32_t, void* client) {
      of(client).log += "+";
    };
    calls.makeElement = [](HostAtom type, const ObxObj*, void* client) {
      of(client).log += std::string(" ") + hostAtomText(type);
      // The element is created in the document's store but linked to nothing here, so the
      // structure tree of the document does not change.
      const ObxObj element = HostObjNewDict(of(client).document, 1, 1);
      HostDictPut(element, name("S"), HostObjNewName(of(client).document, 0, type));
      return element;
    };
    calls.pageParent = [](void* client) { return of(client).parent; };
    calls.takeStreams = [](const ObxObj* stream, const ObxObj*, void* client) {
      of(client).log += " stream";
      // Keeps the decoded text for the test instead of putting the stream into the page.
      of(client).content = headless::decodedData(headless::toLibrary(*stream));
    };
    return calls;
  }

  HostObjDoc document = nullptr;
  ObxObj parent{};
  std::map<ObxObj, HostElem, ObxObjLess> containers;
  std::string log, content;
};

TEST(WritePageInMemory, TellsTheCallerAndLeavesTheDocument) {
  Writing run;
  const std::string structure = run.Structure(), parents = run.parents(), content = run.Content(3);
  Caller caller;
  caller.document = run.store();
  caller.parent = HostObjNewDict(run.store(), 1, 1);
  zqStructLibProcessCallbacks callbacks = caller.Callbacks();
  // Takes the place of the service that the fixture had. No update call follows: loading the page
  // is enough to set the callbacks off.
  run.service = std::make_unique<VylKvlSrv>(run.session, run.doc, true, &callbacks);
  ASSERT_NE(run.Load(0), nullptr);
  EXPECT_TRUE(HostObjEqual(run.service->GetTableRoot(0), caller.parent));
  // An element logs its type when made and "+" when added, a container logs "[" and an object "@"
  // with its number. So the Document comes first, then the paragraph with its container, then the
  // link with a container and annotation 7, and the stream last.
  EXPECT_EQ(caller.log, " Document+ P+[ Link+[@7 stream");
  EXPECT_NE(caller.content.find("(begins)"), std::string::npos);
  EXPECT_EQ(run.Structure(), structure);
  EXPECT_EQ(run.parents(), parents);
  EXPECT_EQ(run.Content(3), content);
  // Local objects are destroyed in reverse order, so the callbacks and the caller would go before
  // run. The service was given their addresses and is released first.
  run.service.reset();
}

}  // namespace
