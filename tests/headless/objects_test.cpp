#include <functional>

#include "tests/headless/written_pdf.h"

namespace {

const ObxObj null{};

TEST(Objects, RealNumbersComeBackAsTheyWere) {
  const ScratchFolder folder;
  const std::vector<HostFixed> values{
      0, 1, 66, 655, kHostFixedOne, -kHostFixedOne / 3, 7 * kHostFixedOne + 655, INT32_MAX, INT32_MIN};
  {
    const OpenDocument doc(onePage());
    const ObxObj array = HostObjNewArray(doc.store(), 0, 0);
    HostDictPut(HostObjDocGetRoot(doc.store()), name("Values"), array);
    for (const HostFixed value : values)
      HostArrayInsert(array, kHostArrayEnd, HostObjNewFixed(doc.store(), 0, value));
    headless::saveDocument(doc.doc, folder.file("out.pdf"));
  }
  EXPECT_NE(bytesOf(folder.file("out.pdf")).find(" 0.001 "), std::string::npos);  // 66, as short as it can be
  const OpenDocument doc(headless::openDocument(folder.file("out.pdf")));
  const ObxObj array = entry(HostObjDocGetRoot(doc.store()), "Values");
  for (std::size_t i = 0; i < values.size(); ++i) {
    const ObxObj value = HostArrayGet(array, static_cast<std::int32_t>(i));
    EXPECT_EQ(HostObjGetType(value), kHostReal);
    EXPECT_EQ(HostObjGetFixed(value), values[i]);
  }
}

TEST(Objects, OneObjectHasOneHandle) {
  const OpenDocument doc(onePage("/Mark << /A [1 2] >>"));
  const ObxObj page = HostArrayGet(entry(entry(HostObjDocGetRoot(doc.store()), "Pages"), "Kids"), 0);
  const ObxObj same = doc.object(3);
  EXPECT_TRUE(page.a == same.a && page.b == same.b);
  EXPECT_EQ(HostObjGetID(page), 3);
  EXPECT_TRUE(HostObjIsIndirect(page));

  // Direct objects are shared, not copied; numbers are equal by value.
  const ObxObj mark = entry(HostObjDocGetRoot(doc.store()), "Mark");
  HostDictPut(page, name("Mine"), mark);
  HostArrayPut(entry(mark, "A"), 3, HostObjNewInteger(doc.store(), 0, 1));
  const ObxObj array = entry(entry(page, "Mine"), "A");
  EXPECT_EQ(HostArrayGetLength(array), 4);
  EXPECT_TRUE(HostObjEqual(array, entry(mark, "A")));
  EXPECT_TRUE(HostObjEqual(HostArrayGet(array, 0), HostArrayGet(array, 3)));
  EXPECT_TRUE(isNull(HostArrayGet(array, 2)));
  EXPECT_FALSE(HostObjEqual(mark, page));
}

TEST(Objects, ReadingTheWrongKindAnswersNothingAndWritingRaises) {
  const OpenDocument doc(onePage("/Text (abc) /Far 99999999999 /Real 2.5"));
  const ObxObj root = HostObjDocGetRoot(doc.store()), text = entry(root, "Text");
  EXPECT_EQ(HostObjGetInteger(text), 0);
  EXPECT_EQ(HostObjGetInteger(entry(root, "Far")), INT32_MAX);
  EXPECT_EQ(HostObjGetFixed(entry(root, "Far")), INT32_MAX);
  EXPECT_EQ(HostObjGetName(text), kHostNoAtom);
  EXPECT_TRUE(isNull(HostDictGet(text, name("A"))));
  EXPECT_TRUE(isNull(HostArrayGet(text, 0)));
  EXPECT_TRUE(isNull(HostArrayGet(entry(root, "Pages"), -1)));
  std::int32_t length = 9;
  EXPECT_EQ(HostObjGetString(root, &length), nullptr);
  EXPECT_EQ(length, 0);
  EXPECT_STREQ(HostObjGetString(text, &length), "abc");

  const std::vector<std::function<void()>> writes{
      [&] { HostDictPut(text, name("A"), root); },
      [&] { HostArrayPut(root, 0, text); },
      [&] { HostArrayPut(null, 0, text); },
      [&] { HostArrayPut(entry(entry(root, "Pages"), "Kids"), INT32_MAX, text); },
      [&] { HostStreamOpenDecoded(root, kHostStreamDecoded); },
      [&] { HostObjNewDict(nullptr, 0, 0); }};
  for (const auto& write : writes) {
    EXPECT_EQ(hostTry(write), headless::kErrorArgument);
    char message[64];
    HostErrorGetMessage(HostErrorGetCode(), message, sizeof message);
    EXPECT_STRNE(message, "");
  }
  EXPECT_EQ(headless::frameDepth(), 0u);
}

TEST(Objects, AnErrorInAnEnumerationArrivesAtItsCaller) {
  const OpenDocument doc(onePage());
  const auto stop = [](ObxObj, ObxObj, void*) -> HostBool { hostRaise(77); };
  EXPECT_EQ(hostTry([&] { HostObjEnum(HostObjDocGetRoot(doc.store()), stop, nullptr); }), 77);
  std::string keys;
  const auto collect = [](ObxObj key, ObxObj, void* all) -> HostBool {
    *static_cast<std::string*>(all) += HostAtomGetString(HostObjGetName(key));
    return 1;
  };
  EXPECT_TRUE(HostObjEnum(HostObjDocGetRoot(doc.store()), collect, &keys));
  EXPECT_EQ(keys, "PagesType");
}

TEST(Objects, LongArraysKeepTheirOrderThroughEditsAndSaving) {
  const ScratchFolder folder;
  constexpr std::int32_t count = 6000;
  {
    const OpenDocument doc(onePage());
    const ObxObj array = HostObjNewArray(doc.store(), 1, 0);
    HostDictPut(HostObjDocGetRoot(doc.store()), name("Long"), array);
    // 0 2 4 … 5 3 1: from both ends inwards.
    for (std::int32_t i = 0; i < count; ++i)
      HostArrayInsert(array, (i + 1) / 2, HostObjNewInteger(doc.store(), 0, i));
    HostArrayRemoveNth(array, 1);
    HostArrayRemove(array, HostObjNewInteger(doc.store(), 0, 3));
    EXPECT_EQ(headless::toLibrary(array).getArrayNItems(), count - 2);
    headless::saveDocument(doc.doc, folder.file("out.pdf"));
  }
  const OpenDocument doc(headless::openDocument(folder.file("out.pdf")));
  const ObxObj array = entry(HostObjDocGetRoot(doc.store()), "Long");
  ASSERT_EQ(HostArrayGetLength(array), count - 2);
  const auto at = [&](std::int32_t i) { return HostObjGetInteger(HostArrayGet(array, i)); };
  EXPECT_EQ(at(0), 0);
  EXPECT_EQ(at(1), 4);
  EXPECT_EQ(at(count - 3), 1);
  EXPECT_EQ(at(count - 4), 5);
}

TEST(Objects, AValueOfAnotherDocumentIsCopiedWithWhatItRefersTo) {
  const ScratchFolder folder;
  const OpenDocument target(onePage());
  const ObxObj root = HostObjDocGetRoot(target.store());
  {
    auto objects = onePage("/Box << /A 4 0 R /B [4 0 R (text)] /Page 3 0 R >>");
    objects.push_back("<< /Length 5 /Kind /Odd >>\nstream\nhello\nendstream");
    const OpenDocument source(objects);
    const ObxObj box = entry(HostObjDocGetRoot(source.store()), "Box");
    HostDictPut(root, name("Put"), box);
    HostDictPut(root, name("Copied"), HostObjCopy(box, target.store(), 1));
    EXPECT_EQ(HostObjGetDoc(entry(root, "Put")), target.store());
  }
  headless::saveDocument(target.doc, folder.file("out.pdf"));
  const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
  for (const char* key : {"Put", "Copied"}) {
    const ObxObj box = entry(HostObjDocGetRoot(saved.store()), key);
    EXPECT_EQ(headless::decodedData(headless::toLibrary(entry(box, "A"))), "hello");
    EXPECT_TRUE(HostObjEqual(entry(box, "A"), HostArrayGet(entry(box, "B"), 0)));
  }
}

TEST(Objects, EndlessChainsAndNestingAreRefusedNotFollowed) {
  auto objects = onePage("", "/Deep 4 0 R");
  objects.push_back(std::string(100000, '[') + std::string(100000, ']'));
  for (int i = 0; i < 100000; ++i) objects.push_back("<< /Next " + std::to_string(i + 6) + " 0 R >>");
  const OpenDocument source(objects), target(onePage());
  const ObxObj root = HostObjDocGetRoot(target.store());
  for (int turn = 0; turn < 2; ++turn)
    EXPECT_NE(hostTry([&] { HostDictPut(root, name("Chain"), source.object(5)); }), 0);
  EXPECT_FALSE(HostDictKnown(root, name("Chain")));
}

TEST(Objects, StreamsAreEncodedReadAndTheirDictionaryKept) {
  const OpenDocument doc(onePage());
  const ObxObj attributes = HostObjNewDict(doc.store(), 0, 0);
  HostDictPut(attributes, name("Filter"), HostObjNewName(doc.store(), 0, name("LZWDecode")));
  HostDictPut(attributes, name("Kind"), HostObjNewName(doc.store(), 0, name("A B")));
  const std::string text = "0123456789";
  HostStream source = HostStreamOpenMemory(text.data(), 10);
  const ObxObj stream = HostObjNewStream(doc.store(), 1, source, 2, 1, attributes, null, 5);
  HostStreamClose(source);
  EXPECT_STREQ(HostAtomGetString(HostObjGetName(entry(HostStreamGetDict(stream), "Kind"))), "A B");
  source = HostStreamOpenDecoded(stream, kHostStreamDecoded);
  char buffer[16] = {};
  EXPECT_EQ(HostStreamRead(buffer, 1, 2, source), 2);
  EXPECT_EQ(HostStreamRead(buffer + 2, 1, 10, source), 3);
  EXPECT_EQ(HostStreamRead(buffer, 1, 1, source), 0);
  HostStreamClose(source);
  EXPECT_STREQ(buffer, "23456");
}

TEST(Objects, StreamsThatBreakOffOrUnpackToGigabytesRaise) {
  const OpenDocument doc(onePage());
  const QPDFObjectHandle whole = headless::newStream(doc.doc, std::string(100000, 'x') + "end");
  const auto packed = [](QPDFObjectHandle stream) {
    const auto bytes = stream.getRawStreamData();
    return std::string(reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize());
  };
  const auto flate = [&](const std::string& bytes, QPDFObjectHandle filter) {
    auto stream = doc.doc->pdf->newStream();
    stream.replaceStreamData(bytes, filter, QPDFObjectHandle::newNull());
    return stream;
  };
  const auto once = QPDFObjectHandle::newName("/FlateDecode");
  const auto read = [](QPDFObjectHandle stream) { return hostTry([&] { headless::decodedData(stream); }); };
  const std::string bytes = packed(whole);
  EXPECT_EQ(read(flate(bytes, once)), 0);
  EXPECT_EQ(read(flate(bytes.substr(0, bytes.size() / 2), once)), headless::kErrorDamaged);
  EXPECT_EQ(read(flate(bytes, QPDFObjectHandle::newName("/NoSuchDecode"))), headless::kErrorDamaged);

  const std::size_t most = std::exchange(headless::mostStreamData(), 100000);
  EXPECT_EQ(read(flate(bytes, once)), headless::kErrorDamaged);
  headless::mostStreamData() = most;
  EXPECT_NE(headless::errorMessage(headless::kErrorDamaged).find("more than can be held"), std::string::npos);
}

TEST(Objects, TheLastNameIsAnErrorNotANumberUsedTwice) {
  headless::installTables();
  EXPECT_EQ(HostAtomFromString("Type"), HostAtomFromString("Type"));
  EXPECT_NE(HostAtomFromString(""), 0);
  EXPECT_STREQ(HostAtomGetString(60000), "");
  const auto fill = [] {
    const std::int32_t code = hostTry([] {
      for (int i = 0; i < 70000; ++i) HostAtomFromString(std::to_string(i).c_str());
    });
    std::_Exit(code == headless::kErrorMemory ? 0 : 1);
  };
  EXPECT_EXIT(fill(), ::testing::ExitedWithCode(0), "");  // in a process of its own: the names stay taken
}

TEST(Tables, APluginOffersATableAndOthersFindIt) {
  headless::installTables();
  static HostTable offered;
  const auto provider = [](HostTableServer server, std::uint32_t version) -> HostTable {
    if (version > 5) return nullptr;
    if (offered == nullptr) offered = HostTableNew(server, 2);
    return offered;
  };
  HostTableProvider procedure = provider;
  ASSERT_NE(HostTableServerCreate("Offered", reinterpret_cast<HostCallback>(procedure), nullptr, nullptr),
            nullptr);
  EXPECT_EQ(HostTableGet(name("Offered"), 6), nullptr);
  const HostTable table = HostTableGet(name("Offered"), 5);
  ASSERT_NE(table, nullptr);
  EXPECT_GE(HostTableGetVersion(table), 5u);
  EXPECT_EQ(HostTableGet(name("Offered"), 4), table);
  const auto entryProcedure = reinterpret_cast<HostCallback>(procedure);
  HostTableReplaceEntry(table, 2, entryProcedure, 0);
  EXPECT_EQ(table[2], entryProcedure);
  EXPECT_EQ(hostTry([&] { HostTableReplaceEntry(table, 3, entryProcedure, 0); }), headless::kErrorArgument);
  headless::dropTableServers();
  EXPECT_EQ(HostTableGet(name("Offered"), 1), nullptr);

  EXPECT_NE(HostTableGet(name("PDModel"), 0x80000), nullptr);
  EXPECT_EQ(HostTableGet(name("PDModel"), 0x80001), nullptr);
}

TEST(FixedPoint, DivisionTextAndMatrices) {
  headless::installTables();
  EXPECT_EQ(HostFixedDiv(kHostFixedOne, 1000 * kHostFixedOne), 66);
  EXPECT_EQ(HostFixedDiv(-kHostFixedOne, 3 * kHostFixedOne), -21845);
  EXPECT_EQ(HostFixedDiv(INT32_MIN, 1), INT32_MIN);
  EXPECT_EQ(HostFixedDiv(-1, 0), INT32_MIN);
  char text[34];
  const std::vector<std::pair<HostFixed, std::string>> texts{
      {0, "0"}, {kHostFixedOne / 2, "0.5"}, {-10 * kHostFixedOne, "-10"}, {-1, "0"}, {INT32_MAX, "32768"}};
  for (const auto& [value, expected] : texts) {
    HostFixedToCString(value, text, 4);
    EXPECT_EQ(text, expected);
  }
  const HostMatrix turned{0, kHostFixedOne, -2 * kHostFixedOne, 0, 10, 20};
  const HostPoint from{3 * kHostFixedOne, INT32_MAX};
  HostPoint to;
  HostMatrixTransformPoint(&to, &turned, &from);
  EXPECT_EQ(to.h, INT32_MIN);
  EXPECT_EQ(to.v, 3 * kHostFixedOne + 20);
}

}  // namespace
