#include <qpdf/QPDFWriter.hh>

#include <random>

#include "headless/content/content.h"
#include "headless/document/number_signs.h"
#include "headless/document/objects.h"
#include "headless/document/shared_values.h"
#include "headless/document/stream_store.h"
#include "tests/headless/written_pdf.h"

// What the host keeps in less room than the PDF library would: nobody may be able to tell.

namespace {

/// The object and all that it leads to, with numbers in the order in which it is met.
std::string textOf(QPDFObjectHandle object, std::map<QPDFObjGen, std::size_t>& met) {
  std::string text;
  if (object.isIndirect()) {
    const auto [known, fresh] = met.try_emplace(object.getObjGen(), met.size());
    text = "@" + std::to_string(known->second);
    if (!fresh) return text;
  }
  if (object.isArray()) {
    text += "[";
    for (auto& item : object.getArrayAsVector()) text += textOf(item, met) + " ";
    return text + "]";
  }
  if (!object.isDictionary()) return text + object.unparseResolved();
  text += "<<";
  for (const std::string& key : object.getKeys()) text += key + " " + textOf(object.getKey(key), met) + " ";
  return text + ">>";
}

std::string textOf(QPDFObjectHandle object) {
  std::map<QPDFObjGen, std::size_t> met;
  return textOf(object, met);
}

TEST(Packed, AnyEditsGiveWhatTheyGiveInTheLibrarysObjects) {
  const OpenDocument doc(onePage());
  const auto edited = [&](unsigned seed, bool unpackEarly) {
    std::mt19937 random(seed);
    const auto below = [&](std::size_t limit) { return static_cast<std::int32_t>(random() % limit); };
    const char* const keys[] = {"K", "A", "Pg", "Type", "Alt", "B"};
    const ObxObj all = HostObjNewArray(doc.store(), 0, 0);
    for (int i = 0; i < 6; ++i)
      HostArrayPut(all, i,
                   i % 2 == 0 ? HostObjNewDict(doc.store(), 1, 0) : HostObjNewArray(doc.store(), 1, 0));
    for (int step = 0; step < 400; ++step) {
      const ObxObj target = HostArrayGet(all, below(6));
      const ObxObj values[] = {
          {}, HostObjNewInteger(doc.store(), 0, step), HostArrayGet(all, below(6)), doc.object(3)};
      const ObxObj value = values[below(4)];
      const std::int32_t operation = below(4), at = below(40);
      if (below(50) == 0 && unpackEarly) headless::peek(target);
      if (HostObjGetType(target) == kHostDict) {
        operation == 0 ? HostDictRemove(target, name(keys[at % 6]))
                       : HostDictPut(target, name(keys[at % 6]), value);
      } else if (operation == 0) {
        HostArrayRemoveNth(target, at);
      } else {
        operation == 1 ? HostArrayPut(target, at, value) : HostArrayInsert(target, at, value);
      }
    }
    EXPECT_NE(headless::packedOf(all), nullptr);
    const ObxObj first = HostArrayGet(all, 0);
    QPDFObjectHandle result = headless::toLibrary(all);
    EXPECT_EQ(headless::toHost(doc.doc, result.getArrayItem(0)).b, first.b);  // the handle stays
    return textOf(result);
  };
  for (unsigned seed = 0; seed < 20; ++seed) EXPECT_EQ(edited(seed, false), edited(seed, true)) << seed;
}

TEST(Packed, ACopySharesOnlyWhatItShould) {
  const OpenDocument doc(onePage());
  const ObxObj dict = HostObjNewDict(doc.store(), 1, 0), direct = HostObjNewArray(doc.store(), 0, 0);
  HostDictPut(dict, name("Direct"), direct);
  HostDictPut(dict, name("Self"), dict);
  for (const HostBool deep : {0, 1}) {
    const ObxObj copy = HostObjCopy(dict, doc.store(), deep);
    EXPECT_FALSE(HostObjIsIndirect(copy));
    EXPECT_TRUE(HostObjEqual(entry(copy, "Self"), dict));
    EXPECT_EQ(HostObjEqual(entry(copy, "Direct"), direct) != 0, deep == 0);
    HostDictRemove(copy, name("Direct"));
    EXPECT_TRUE(HostDictKnown(dict, name("Direct")));
  }
}

TEST(Packed, AStructureIsSavedAsIfTheLibraryHadWrittenIt) {
  enum Extra { nothing, elementInOutline, looseElementInOutline };
  const struct {
    const char* what;
    qpdf_object_stream_e objectStreams;
    bool encrypted;
    Extra extra;
    bool staysPacked;
  } cases[] = {
      {"a plain table", qpdf_o_disable, false, nothing, true},
      {"a table in a stream", qpdf_o_generate, false, nothing, true},
      {"the library's objects name an element of the tree", qpdf_o_disable, false, elementInOutline, true},
      {"they name one outside it", qpdf_o_generate, false, looseElementInOutline, false},
      {"encrypted", qpdf_o_disable, true, nothing, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    const ScratchFolder folder;
    {
      auto objects = onePage("/Outlines << >> /Held 4 0 R");
      objects.insert(objects.end(), {"<< /O /Layout /Odd#23Key [1.50 (a)] >>", "<< /Title (t) >>"});
      const OpenDocument source(headless::openMemory(writtenPdf(objects, "/Info 5 0 R")));
      const headless::EscapedNumberSigns escaped(*source.doc->pdf, nullptr);
      const std::string path = folder.file("in.pdf");
      QPDFWriter writer(*source.doc->pdf, path.c_str());
      writer.setObjectStreamMode(test.objectStreams);
      if (test.encrypted)
        writer.setR6EncryptionParameters("", "", true, true, true, true, true, true, qpdf_r3p_full, true);
      writer.write();
    }
    const OpenDocument doc(headless::openDocument(folder.file("in.pdf")));
    const ObxObj catalogue = HostObjDocGetRoot(doc.store()),
                 page = headless::toHost(doc.doc, doc.doc->pages[0]->object);
    const ObxObj held = entry(catalogue, "Held");  // from now on only the tree leads to it
    HostDictRemove(catalogue, name("Held"));
    ObxObj root, element;
    HostStructTreeRootCreate(doc.doc, &root);
    for (int i = 0; i < 70; ++i) {  // more than one node of the parent tree holds
      HostStructElemNew(doc.doc, &element);
      HostStructElemSetType(element, name("A b#"));
      HostStructTreeRootInsertKid(root, element, i);
      HostStructElemAddAttrObj(element, i % 2 == 0 ? held : HostObjCopy(held, doc.store(), 1));
      HostStructElemAddKidObj(element, page, HostObjNewDict(doc.store(), 1, 0), 0);
      HostDictPut(element, name("Alt"), HostObjNewString(doc.store(), 0, "(\\\r\0\xFF", i % 6));
    }
    if (test.extra == looseElementInOutline) {
      HostStructElemNew(doc.doc, &element);
      HostStructElemSetType(element, name("Loose"));
    }
    if (test.extra != nothing) HostDictPut(entry(catalogue, "Outlines"), name("SE"), element);

    headless::saveDocument(doc.doc, folder.file("out.pdf"));
    EXPECT_EQ(headless::packedOf(root) != nullptr, test.staysPacked);
    const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
    QPDF &pdf = *saved.doc->pdf, &before = *doc.doc->pdf;
    headless::settle(doc.doc);
    EXPECT_EQ(textOf(pdf.getRoot()), textOf(before.getRoot()));
    EXPECT_EQ(pdf.getTrailer().getKey("/Info").getKey("/Title").getUTF8Value(), "t");
    EXPECT_EQ(pdf.getTrailer().getKey("/ID").getArrayItem(0).unparse(),
              before.getTrailer().getKey("/ID").getArrayItem(0).unparse());
    EXPECT_EQ(pdf.isEncrypted(), test.encrypted);
    EXPECT_EQ(pdf.numWarnings(), 0u);
  }
}

TEST(Fonts, ThoseThatRestAreReadEditedCopiedAndSavedWhole) {
  constexpr int kFonts = 400, kFirst = 5;
  auto objects = onePage("/Fonts [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]");
  objects.push_back("<< /Length 28 >>\nstream\nBT /F 10 Tf 0 0 Td (a) Tj ET\nendstream");
  objects.resize(objects.size() + kFonts,
                 "<< /Type /Font /Subtype /Type1 /BaseFont /F /FirstChar 97 /LastChar 98 /Widths [700 0.5] "
                 "/Encoding << /Differences [97 /b] >> >>");
  const OpenDocument doc(objects), same(objects);
  const auto widthOfText = [&](int font) {
    const ObxObj resources = HostObjNewDict(doc.store(), 0, 0), fonts = HostObjNewDict(doc.store(), 0, 0);
    HostDictPut(fonts, name("F"), doc.object(font));
    HostDictPut(resources, name("Font"), fonts);
    const auto content =
        headless::readContent(doc.doc, headless::peek(doc.object(4)), headless::peek(resources));
    HostRect box{};
    HostElemGetBBox(content->elems.at(0).get(), &box);
    return (box.right - box.left + kHostFixedOne / 2) / kHostFixedOne;
  };
  for (int font = kFirst; font < kFirst + kFonts; ++font) ASSERT_EQ(widthOfText(font), 7);
  ASSERT_FALSE(doc.doc->resting.empty());

  EXPECT_EQ(widthOfText(5), 7);
  EXPECT_EQ(HostArrayGetLength(entry(HostObjCopy(doc.object(6), doc.store(), 1), "Widths")), 2);
  for (const OpenDocument* each : {&doc, &same})
    HostArrayPut(entry(each->object(7), "Widths"), 0, HostObjNewInteger(each->store(), 0, 900));
  EXPECT_EQ(widthOfText(7), 9);
  const ScratchFolder folder;
  headless::saveDocument(doc.doc, folder.file("out.pdf"));
  const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
  EXPECT_EQ(textOf(saved.doc->pdf->getRoot()), textOf(same.doc->pdf->getRoot()));
}

TEST(StreamStore, StreamsBeyondItsRoomComeBackFromTheFile) {
  const OpenDocument doc(onePage());
  doc.doc->streams = std::make_shared<headless::StreamStore>(30);
  const auto dataOf = [](int i) {
    return std::string(static_cast<std::size_t>(i) * 100, static_cast<char>('a' + i));
  };
  auto streams = QPDFObjectHandle::newArray();
  for (int i = 0; i < 6; ++i) streams.appendItem(headless::newStream(doc.doc, dataOf(i)));
  streams.appendItem(streams.getArrayItem(5).copyStream());
  doc.doc->pdf->getRoot().replaceKey("/Streams", streams);
  const ScratchFolder folder;
  headless::saveDocument(doc.doc, folder.file("out.pdf"));
  const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
  for (QPDFObjectHandle list : {streams, saved.doc->pdf->getRoot().getKey("/Streams")})
    for (int i = 0; i < 7; ++i)
      EXPECT_EQ(headless::decodedData(list.getArrayItem(i)), dataOf(std::min(i, 5))) << i;
}

TEST(SharedValues, ALargeFileReadsAsBeforeWithEachNumberAndNameOnce) {
  auto objects = onePage("/All [4 0 R 5 0 R]");
  objects.resize(5000, "[5 5.0 /5 (5) [5 << /A /5 >>] 6 0 R]");
  objects[5] = "5";
  const OpenDocument doc(objects), same(objects);
  headless::shareEqualValues(*doc.doc->pdf);
  EXPECT_EQ(textOf(doc.doc->pdf->getRoot()), textOf(same.doc->pdf->getRoot()));
  EXPECT_EQ(HostArrayGet(doc.object(4), 0).b, HostArrayGet(HostArrayGet(doc.object(5), 4), 0).b);
}

}  // namespace
