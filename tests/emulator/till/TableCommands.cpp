/*
 * Lets the host describe, read, write and reset the settings tables. The handlers decode where a
 * value lies and decide who may touch it and when, and leave the checks of rows, sizes and ranges
 * to Tables. Values travel as raw bytes in the form in which Tables keeps them.
 */
#include "emulator/till/Letters.h"
#include "emulator/till/State.h"

namespace emulator {

namespace {

struct Place {
    explicit Place(Fields& fields)
        : table(static_cast<int>(fields.number(1))),
          row(static_cast<int>(fields.number(2))),
          field(static_cast<int>(fields.number(1))) {}
    // The order matters: members are initialized as they are declared here, and each one takes the
    // next bytes of the command.
    int table, row, field;
};

void describeTable(State&, Fields& fields, Bytes& answer) {
    const Table& table = Tables::table(static_cast<int>(fields.number(1)));
    append(answer, padded(table.name, 40));
    append(answer, table.rows, 2);
    append(answer, table.fields, 1);
}

void describeField(State&, Fields& fields, Bytes& answer) {
    const int table = static_cast<int>(fields.number(1));
    const Field field = Tables::field(table, static_cast<int>(fields.number(1)));
    append(answer, padded(field.name, 40));
    append(answer, field.isText, 1);
    append(answer, field.size, 1);
    // Texts have no bounds, so their answer ends here after 42 bytes; a number of two bytes adds
    // four more.
    if (field.isText) return;
    append(answer, field.lowest, field.size);
    append(answer, field.highest, field.size);
}

void readField(State& state, Fields& fields, Bytes& answer) {
    const Place place(fields);
    // This table holds the passwords, so operators below the administrator may not read it.
    if (place.table == Tables::cashiers && state.operatorNumber < Tables::administrator)
        throw Refusal::WrongPassword;
    append(answer, state.tables.read(place.table, place.row, place.field));
}

void writeField(State& state, Fields& fields, Bytes&) {
    const Place place(fields);
    // Tables::write() does not look at the editing rule, so it has to be checked here. A table or
    // field that does not exist is refused by this lookup already.
    const Editing editing = Tables::field(place.table, place.field).editing;
    if (editing == Editing::Never) throw Refusal::ReadOnlyField;
    if (editing == Editing::ShiftClosed && state.shift.open) throw Refusal::FieldLockedNow;
    // Everything left is the value, and Tables::write() refuses it unless its length is exactly
    // the field's size.
    state.tables.write(place.table, place.row, place.field, fields.take(fields.left()));
}

void resetTables(State& state, Fields&, Bytes&) { state.tables.reset(); }

constexpr Command commands[] = {
    {0x1E, 5, any, Administrator | NoOperator, writeField},
    {0x1F, 4, 4, Question | NoOperator, readField},
    {0x24, 0, 0, Administrator | ClosedShift | NoOperator, resetTables},
    {0x2D, 1, 1, Question | NoOperator, describeTable},
    {0x2E, 2, 2, Question | NoOperator, describeField},
};

}  // namespace

std::span<const Command> tableCommands() { return commands; }

}  // namespace emulator
