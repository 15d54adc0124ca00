// Tags: details of fiscal documents that the register's own commands have no field for. The host
// describes them by properties, one at a time or as a structure, and they go to the open document
// or to its last item (…Operation). TLVData holds what was sent.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

namespace storage {

int FNSendTLV(TFiscalPrinter& p);
int FNSendTLVOperation(TFiscalPrinter& p);
int FNSendTag(TFiscalPrinter& p);
int FNSendTagOperation(TFiscalPrinter& p);
int FNBeginSTLVTag(TFiscalPrinter& p);
int FNAddTag(TFiscalPrinter& p);
int FNSendSTLVTag(TFiscalPrinter& p);
int FNSendSTLVTagOperation(TFiscalPrinter& p);
int FNSendUserAttribute(TFiscalPrinter& p);
int FNSendCustomerEmail(TFiscalPrinter& p);
int FNSendSenderEmail(TFiscalPrinter& p);
int FNSendAutomatNumber(TFiscalPrinter& p, const std::string& number);
int FNGetTagDescription(TFiscalPrinter& p);
int GetTagAsTLV(TFiscalPrinter& p);
// Whether the register prints the user's attribute; registers of the second family do not say.
int ReadPrintUserRequisite(TFiscalPrinter& p, std::int32_t& value);

std::string GetTLVDataHex(TFiscalPrinter& p);
void SetTLVDataHex(TFiscalPrinter& p, const std::string& value);
void SetTLVData(TFiscalPrinter& p, const Bytes& value);
void Set_TagValueBin(TFiscalPrinter& p, const Bytes& value);
std::string GetTagValueBinHex(TFiscalPrinter& p);
void SetTagValueBinHex(TFiscalPrinter& p, const std::string& value);
void SetTagValueVLN(TFiscalPrinter& p, const std::string& value);

}  // namespace storage
}  // namespace talvex
