// The register's settings tables in memory: what each cell is and the value it has, as text. Table
// files, the table manager and its dialogs work on it; it does no input or output itself. Plain
// values: copy them, and use one copy in one thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace talvex {

struct TFieldRec {
    std::int32_t Table = 0;
    std::int32_t Row = 0;  // from 1
    std::int32_t Number = 0;
    std::string Name;
    std::int32_t Size = 0;       // bytes
    std::int32_t FieldType = 0;  // 0 a number, 1 a text
    std::int64_t MinValue = 0;   // of a number
    std::int64_t MaxValue = 0;
};

// One cell.
struct TField : TFieldRec {
    explicit TField(TFieldRec description);

    std::int32_t ID;  // copies keep it
    std::string Value;
    std::int32_t Refusal = 0;  // the result code, where the register has not taken the value

    bool IsInteger() const { return FieldType == 0; }
    bool IsString() const { return FieldType == 1; }

    // For people who edit it.
    std::string FieldTypeText() const;
    std::string Range() const;
    std::string MaxLen() const;
};

// In the order in which they were added: all rows of the first field, then those of the next.
struct TFields {
    std::vector<TField> Items;

    TField& Add(TFieldRec description) { return Items.emplace_back(std::move(description)); }
    TField* ItemByID(std::int32_t id);
    TField* Find(std::int32_t number, std::int32_t row);
};

struct TPrinterTableRec {
    std::string Name;
    std::int32_t Number = 0;
    std::int32_t RowCount = 0;
    std::int32_t FieldCount = 0;
};

struct TPrinterTable : TPrinterTableRec {
    explicit TPrinterTable(TPrinterTableRec description);

    std::int32_t ID;
    TFields Fields;
    bool Selected = true;  // for what works on selected tables, and by readers of table files

    // Raises what is wrong with the value, and leaves the cell as it was.
    void SetFieldValue(TField& field, std::string_view value) const;
};

struct TPrinterTables {
    std::vector<TPrinterTable> Items;
    std::vector<std::string> Header;  // what register they come from, for people
    std::string UnreadLine;  // of the file: the first that is neither a field nor a comment

    TPrinterTable& Add(TPrinterTableRec description) {
        return Items.emplace_back(std::move(description));
    }
    TPrinterTable* ItemByNumber(std::int32_t number);  // the first, or none
    bool HasSelected() const { return GetSelectedCount() > 0; }
    int GetSelectedCount() const;
    int GetSelectedFieldCount() const;
};

}  // namespace talvex
