// The settings tables of a small register: answers the table commands of an emulated one. Texts are
// the bytes that it keeps, in windows-1251.
#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "emulator/Register.h"

struct SmallTables {
    struct Field {
        std::string name;
        bool isText;
        int size;
        std::uint64_t least, most;
    };
    struct Table {
        std::string name;
        int rows;
        std::vector<Field> fields;
    };
    using Place = std::array<int, 3>;  // table, row, field, all from 1

    std::vector<Table> tables;
    std::map<Place, std::string> values;  // as bytes; zeros where there is none

    void serve(emulator::Register& device) {
        device.use([this](const emulator::Bytes& command) { return answer(command); });
    }

  private:
    using Answer = std::optional<emulator::Bytes>;

    Answer answer(const emulator::Bytes& command) {
        const int code = command[0];
        if (code < 0x1E || code > 0x2E || command.size() < 6) return std::nullopt;
        emulator::Bytes result = {command[0], 0};
        const auto refuse = [&](std::uint8_t error) { return Answer({command[0], error}); };
        const auto put = [&](std::string text, std::size_t size, char fill) {
            text.resize(size, fill);
            result.insert(result.end(), text.begin(), text.end());
        };
        const auto putNumber = [&](std::uint64_t value, int size) {
            for (int i = 0; i < size; ++i) result.push_back(value >> 8 * i & 0xFF);
        };

        const std::size_t table = command[5];
        if (table < 1 || table > tables.size()) return refuse(0x5D);
        const Table& found = tables[table - 1];
        if (code == 0x2D) {
            put(found.name, 40, ' ');
            putNumber(found.rows, 2);
            putNumber(found.fields.size(), 1);
            return result;
        }
        const std::size_t number = command[code == 0x2E ? 6 : 8];
        if (number < 1 || number > found.fields.size()) return refuse(0x5E);
        const Field& field = found.fields[number - 1];
        if (code == 0x2E) {
            put(field.name, 40, ' ');
            putNumber(field.isText, 1);
            putNumber(field.size, 1);
            if (!field.isText)
                putNumber(field.least, field.size), putNumber(field.most, field.size);
            return result;
        }
        std::string& value =
            values[{command[5], command[6] | command[7] << 8, static_cast<int>(number)}];
        if (code == 0x1E) {
            value.assign(command.begin() + 9, command.end());
        } else {
            value.resize(field.size);
            put(value, value.size(), '\0');
        }
        return result;
    }
};
