// What someone needs of an automation object to read and write the register's settings tables. The
// object's own members of these names do the work.
#pragma once

#include <talvex/automation.h>

namespace talvex {

// Clients ask for the interface by this number, so it has to stay tied to the exact list of
// methods below.
inline constexpr IID IID_ITableWriter = {
    0x515836D3, 0xB087, 0x4982, {0x9F, 0x99, 0xBB, 0x9D, 0x90, 0xFF, 0x1A, 0x19}};

// COM clients call these methods by their position after the three of IUnknown. Moving, inserting
// or removing one makes clients built with the earlier order call the wrong method, so the order
// is part of the contract.
struct ITableWriter : IUnknown {
    virtual HRESULT Get_TableNumber(LONG* value) = 0;
    virtual HRESULT Set_TableNumber(LONG value) = 0;
    virtual HRESULT Get_FieldNumber(LONG* value) = 0;
    virtual HRESULT Set_FieldNumber(LONG value) = 0;
    virtual HRESULT Get_RowNumber(LONG* value) = 0;
    virtual HRESULT Set_RowNumber(LONG value) = 0;
    virtual HRESULT Get_ResultCode(LONG* value) = 0;
    virtual HRESULT Get_ResultCodeDescription(BSTR* value) = 0;
    virtual HRESULT Get_TableName(BSTR* value) = 0;
    virtual HRESULT Get_FieldName(BSTR* value) = 0;
    virtual HRESULT Get_FieldSize(LONG* value) = 0;
    // True is -1 in a VARIANT_BOOL, so test it against VARIANT_FALSE and not against 1.
    virtual HRESULT Get_FieldType(VARIANT_BOOL* value) = 0;
    virtual HRESULT Get_MAXValueOfField(LONG* value) = 0;
    virtual HRESULT Get_MINValueOfField(LONG* value) = 0;
    // In TFiscalPrinter this is only a 32-bit view of ValueOfFieldString: setting either one
    // changes the other.
    virtual HRESULT Get_ValueOfFieldInteger(LONG* value) = 0;
    virtual HRESULT Set_ValueOfFieldInteger(LONG value) = 0;
    // By COM's rules the caller owns the returned string and frees it with SysFreeString.
    virtual HRESULT Get_ValueOfFieldString(BSTR* value) = 0;
    virtual HRESULT Set_ValueOfFieldString(BSTR value) = 0;
    virtual HRESULT Get_SerialNumber(BSTR* value) = 0;
    virtual HRESULT Set_SerialNumber(BSTR value) = 0;
    virtual HRESULT Get_ECRSoftDate(DATE* value) = 0;
    virtual HRESULT Get_ECRSoftVersion(BSTR* value) = 0;
    virtual HRESULT Get_ECRBuild(LONG* value) = 0;
    virtual HRESULT Get_UDescription(BSTR* value) = 0;
    virtual HRESULT ReadTable(LONG* result) = 0;
    virtual HRESULT WriteTable(LONG* result) = 0;
    virtual HRESULT GetTableStruct(LONG* result) = 0;
    virtual HRESULT InitTable(LONG* result) = 0;
    virtual HRESULT GetECRStatus(LONG* result) = 0;
    virtual HRESULT GetDeviceMetrics(LONG* result) = 0;
};

}  // namespace talvex
