#pragma once
#include "engine/types.h"
#include "host/doc_model.h"

class zqPage;
class zqStructData;

// The engine as its callers see it.
//
// Tagging: StructLibInitExt, StructLibInitializeDocExt, StructLibConvertDoc (or ConvertPage for one page),
// then StructLibSaveDoc, which writes what belongs to the document and ends the work on it; the host saves
// the file. A caller that registers process callbacks gets each page's structure in memory, the document is
// not changed, and StructLibFinalizeDoc takes the place of SaveDoc. The table and form calls open and end the
// document themselves. StructLibFinalize always comes last, after a failure too.
//
// All of them take a null engine, doing nothing and answering false or null, and none lets an exception out.
// Messages go to buffers of kMessageSize bytes, which may be null; an empty text is no message. One thread.

/// Null when there is no memory. Look at the options' success as well: an engine that was not built
/// completely can only be ended.
zqStructData* StructLibInitExt(zqStructLibOptions* options, zqRecognitionMode mode);
zqStructData* StructLibInitialize(zqStructLibOptions* options);  ///< for tagging
/// The engine, whatever it was; the pointer is dead.
void* StructLibFinalize(zqStructData* engine);

/// An engine that tags one page in small steps, with the cookie that runs them. Call
/// StructLibInitializeDocExt and StructLibConvertPage, which only choose the page. The texts given there must
/// live until the end.
zqStructData* StructLibBkgInit(zqStructLibOptions* options, zqRecognitionMode mode, _StructLibCookie** cookie,
                               zqBackgroundProc completed, void* data);
/// Frees the cookie and answers its engine, for StructLibFinalize. The caller's pointer keeps its value.
zqStructData* StructLibBkgTerm(_StructLibCookie** cookie);

/// Before the document is initialised. The first record counts.
bool StructLibRegisterForProcessCallBacks(zqStructData* engine, const zqStructLibProcessCallbacks& callbacks);

// Files that the engine opens itself.
HostDoc StructLibOpenFile(zqStructData* engine, const char* path, char* error);
/// First learns the pages of a tagged template, which then serve as models.
bool StructLibOpenFileAndTemplate(zqStructData* engine, const char* path, const char* templatePath,
                                  char* error);
bool StructLibSaveFile(zqStructData* engine, const char* path, char* error);  ///< closes it, too
bool StructLibCloseFile(zqStructData* engine, char* error);

// Whole runs.
bool StructLibInitializeDoc(zqStructData* engine, char* error);  ///< the document that StructLibOpenFile gave
bool StructLibInitializeDocExt(zqStructData* engine, HostDoc document, char* error);
bool StructLibConvertPage(zqStructData* engine, int32_t page, char* error, char* warning);
bool StructLibConvertPages(zqStructData* engine, char* error, char* warning);  ///< as the next
bool StructLibConvertDoc(zqStructData* engine, char* error, char* warning);
bool StructLibSaveDoc(zqStructData* engine, char* error);
bool StructLibFinalizeDoc(zqStructData* engine, char* error);

// One page step by step: the engine remembers the page from Initialize to Finalize.
zqPage* StructLibInitializePage(zqStructData* engine, int32_t page, char* error);
bool StructLibOpenPage(zqStructData* engine, char* error);
bool StructLibUpdatePage(zqStructData* engine, char* error);
bool StructLibClosePage(zqStructData* engine, char* error);
bool StructLibFinalizePage(zqStructData* engine, char* error);
bool StructLibDocPass(zqStructData* engine, char* error);

// Tables, picked by an area of the page or by a point within. The structure element belongs to the caller's
// document; the next table overwrites the place where it is kept.
ObxObj* StructLibGetTableStructure(zqStructData* engine, HostPage page, const HostRect* area, char* error);
ObxObj* StructLibFindTableStructure(zqStructData* engine, HostPage page, const HostPoint* point, char* error);
bool StructLibGetTableCells(zqStructData* engine, HostPage page, const HostRect* area, char* error);
bool StructLibFindTableCells(zqStructData* engine, HostPage page, const HostPoint* point, char* error);

// Form fields. Page -1 is all pages; with an area, or an annotation, only what lies there.
bool StructLibFindFormFields(zqStructData* engine, HostDoc document, int32_t page, const HostRect* area,
                             char* error, char* warning);
bool StructLibOrderFormFields(zqStructData* engine, HostDoc document, int32_t page, const HostRect* area,
                              const ObxObj* annotation, char* error);

/// The keys under which a structure element keeps texts, by zqDirectKey; null for any other number.
const char* StructLibTextKey(int32_t key);
