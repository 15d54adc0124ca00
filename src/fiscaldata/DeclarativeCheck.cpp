/*
 * Turns the JSON text of a receipt into a TCheckParamsRec, and the outcome of the sale into a JSON
 * answer. Tables of Field drive the reading: convert and load walk them together with the parsed
 * text and produce a copy with typed values, in which a member that was absent is null. The later
 * steps work on that copy: describe logs it, tagsOf makes tags of the fields that have a number,
 * and itemFrom and LoadCheckParams fetch the rest by name. A new member thus needs a table row,
 * and also code of its own if its tag is 0.
 */
#include "fiscaldata/DeclarativeCheck.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>
#include <span>
#include <stdexcept>
#include <string_view>

#include "fiscaldata/OutsideJson.h"
#include "fiscaldata/TagValue.h"
#include "foundation/Base64.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/Date.h"
#include "platform/Numbers.h"

namespace talvex {

namespace {

using json = nlohmann::ordered_json;

// The values index kindNames, so both lists must keep the same order.
enum class Kind { Text, Integer, Number, Moment, Flag, Texts, Object, Objects };

// Used only in the text of refuse. Texts and Objects are both called "array", since that is what
// JSON has for them.
constexpr std::string_view kindNames[] = {"string",  "integer", "number", "date-time",
                                          "boolean", "array",   "object", "array"};

// What the JSON may hold, in the order in which tags go out.
struct Field {
    // Both the member name in the JSON and the key in the loaded copy.
    std::string_view name;
    Kind kind;
    // With 0 the value makes no tag by itself, and code that knows the field by name must pick it
    // up.
    std::uint16_t tag = 0;         // that carries the value as it is
    std::string_view missed = {};  // the failure when a required one is not there
    // The members of an Object, or of each element of Objects; empty for the other kinds.
    std::span<const Field> fields = {};
};

using enum Kind;

constexpr Field customer[] = {
    {"name", Text, 1227},        {"inn", Text, 1228},      {"birthdate", Text, 1243},
    {"citizenship", Text, 1244}, {"doc_type", Text, 1245}, {"doc_data", Text, 1246},
    {"address", Text, 1254},
};

constexpr Field operationProperty[] = {
    {"datetime", Moment, 1273},
    {"id", Integer, 1271},
    {"value", Text, 1272},
};

// These two are required only when additional_user_property itself is there, because load gets to
// this table through that object.
constexpr Field userProperty[] = {
    {"name", Text, 1085, "\"additional_user_property.name\" tag missed"},
    {"value", Text, 1086, "\"additional_user_property.value\" tag missed"},
};

// Serves both levels: a receipt wraps these tags in container 1261, while itemFrom adds them to
// the item without a container.
constexpr Field industryProperty[] = {
    {"id", Text, 1262},
    {"based_doc_date", Text, 1263},
    {"based_doc_number", Text, 1264},
    {"value", Text, 1265},
};

constexpr Field agentInfo[] = {
    {"payment_transfer_operator_phones", Texts, 1075},
    {"payment_agent_operation", Text, 1044},
    {"payment_agent_phones", Texts, 1073},
    {"payment_receiving_operator_phones", Texts, 1074},
    {"payment_operator_name", Text, 1026},
    {"payment_operator_address", Text, 1005},
    {"payment_operator_inn", Text, 1016},
};

constexpr Field supplierInfo[] = {
    {"phones", Texts, 1171},
    {"name", Text, 1225},
};

constexpr Field itemCode[] = {{"codes", Texts}};

constexpr Field fraction[] = {
    {"numerator", Integer, 0, "\"numerator\" tag missed"},
    {"denominator", Integer, 0, "\"denominator\" tag missed"},
};

// The fields without a tag number are handled in itemFrom, which turns some of them into tags of
// its own making, such as those for the measure, the fraction and the excise.
constexpr Field item[] = {
    {"payment_method_type", Integer},
    {"payment_attribute_type", Integer},
    {"agent_attribute_types", Integer, 1222},
    {"agent_info", Object, 1223, {}, agentInfo},
    {"supplier_info", Object, 1224, {}, supplierInfo},
    {"supplier_inn", Text, 1226},
    {"name", Text, 0, "\"name\" tag mised"},
    {"measurement", Integer},
    {"item_code", Object, 0, {}, itemCode},
    {"manufacturer_country_code", Text, 1230},
    {"customs_declaration_number", Text, 1231},
    {"price", Number, 0, "\"price\" tag missed"},
    {"quantity", Number, 0, "\"quantity\" tag missed"},
    {"fraction", Object, 0, {}, fraction},
    {"excise", Number},
    {"vat_type", Integer, 0, "\"vat_type\" tag missed"},
    {"vat_total", Number},
    {"total", Number},
    {"industry_property", Object, 0, {}, industryProperty},
    {"additional_attribute", Text, 1191},
    {"measurement_name", Text, 1197},
};

constexpr Field meta[] = {{"print_document", Flag}};

// The nested tables have to be defined above, since the rows here refer to them by span. Moving a
// row changes the order in which its tag goes out.
constexpr Field check[] = {
    {"operation_type", Text, 0, "\"operation_type\" tag missed"},
    {"tax_system_type", Integer, 0, "\"tax_system_type\" tag missed"},
    {"customer", Object, 1256, {}, customer},
    {"cashier", Text, 1021},
    {"cashier_inn", Text, 1203},
    {"calculation_address", Text, 1009},
    {"calculation_place", Text, 1187},
    {"contact", Text, 1008},
    {"total_cash", Number},
    {"total_cashless", Number},
    {"total_prepay", Number},
    {"total_postpay", Number},
    {"total_counter_grant", Number},
    {"vat1_sum", Number},
    {"vat2_sum", Number},
    {"vat3_sum", Number},
    {"vat4_sum", Number},
    {"vat5_sum", Number},
    {"vat6_sum", Number},
    {"sender_email", Text, 1117},
    {"agent_type", Integer, 1057},
    {"payment_transfer_operator_phones", Texts, 1075},
    {"payment_agent_operation", Text, 1044},
    {"payment_agent_phones", Texts, 1073},
    {"payment_receiving_operator_phones", Texts, 1074},
    {"payment_operator_name", Text, 1026},
    {"payment_operator_address", Text, 1005},
    {"payment_operator_inn", Text, 1016},
    {"supplier_phones", Texts, 1171},
    {"operation_property", Object, 1270, {}, operationProperty},
    {"additional_property", Text, 1192},
    {"additional_user_property", Object, 1084, {}, userProperty},
    {"industry_property", Object, 1261, {}, industryProperty},
    {"automate_number", Text, 1036},
    {"rounding", Integer},
    {"__meta__", Object, 0, {}, meta},
    {"items", Objects, 0, "\"items\" tag missed", item},
};

// In UTC when it says how far it is from there; otherwise as it is.
std::optional<DATE> readMoment(std::string_view text) {
    DateTime time;
    // Takes exactly this many characters off the front or leaves the text as it was. Asked for two
    // digits, "5:" stops after one, so the end pointer falls short and the reading fails.
    const auto number = [&](std::size_t digits, int& value) {
        const char* end = text.data() + std::min(digits, text.size());
        const auto read = std::from_chars(text.data(), end, value);
        const bool isWhole = read.ec == std::errc() && read.ptr == text.data() + digits;
        if (isWhole) text.remove_prefix(digits);
        return isWhole;
    };
    const auto sign = [&](std::string_view allowed) {
        const bool found = !text.empty() && allowed.find(text[0]) != allowed.npos;
        if (found) text.remove_prefix(1);
        return found;
    };
    // The conditions consume the text from left to right, so their order is the format itself. A
    // date alone is enough; the time may be missing.
    if (!number(4, time.year) || !sign("-") || !number(2, time.month) || !sign("-") ||
        !number(2, time.day))
        return std::nullopt;
    int offset = 0;  // minutes
    if (sign("T ")) {
        if (!number(2, time.hour) || !sign(":") || !number(2, time.minute)) return std::nullopt;
        if (sign(":") && !number(2, time.second)) return std::nullopt;
        // Fractions of a second are dropped. When digits run to the end of the text the search
        // gives npos, which min cuts down to what is left.
        if (sign(".,"))
            text.remove_prefix(std::min(text.find_first_not_of("0123456789"), text.size()));
        // Has to be looked up before sign takes the character away.
        const bool isWest = text.starts_with('-');
        if (sign("+-")) {
            int hours = 0, minutes = 0;
            // The comma operator skips an optional colon before the minutes, which are optional
            // too: "+05", "+0530" and "+05:30" are all read.
            if (!number(2, hours) || (sign(":"), !text.empty() && !number(2, minutes)))
                return std::nullopt;
            offset = (hours * 60 + minutes) * (isWest ? -1 : 1);
        } else {
            sign("Z");
        }
    }
    const auto date = toDate(time);
    // Anything left unread makes the whole text wrong, as does a date that toDate cannot
    // represent.
    if (!text.empty() || !date) return std::nullopt;
    // A DATE counts days, hence the division by the minutes of a day. "2024-01-01T12:00+03:00" has
    // an offset of 180, so 0.125 of a day is taken off and 09:00 remains.
    return *date - offset / (24.0 * 60);
}

// For example, true given as a price reads: "price": Conversion from boolean to number is not
// supported.
[[noreturn]] void refuse(const Field& field, const json& value) {
    throw std::runtime_error(fmt::format("\"{}\": Conversion from {} to {} is not supported",
                                         field.name, value.type_name(),
                                         kindNames[static_cast<int>(field.kind)]));
}

// Declared ahead because convert and load call each other for nested objects.
json load(const json& object, std::span<const Field> fields);

// The value in the type of its field. People write numbers as texts and the other way round.
json convert(const Field& field, const json& value) {
    // A number is taken as its JSON spelling, so 7701 in a text field becomes "7701". Other types
    // leave the text empty.
    const std::string text = value.is_string()   ? value.get<std::string>()
                             : value.is_number() ? value.dump()
                                                 : std::string();
    const bool isPlain = value.is_string() || value.is_number();
    json list = json::array();
    switch (field.kind) {
        case Text:
            if (isPlain) return text;
            break;
        case Integer:
            // Accepts 5, 5.0 and "5" but not 5.5. The range is tested before the cast, since
            // casting a double that does not fit is undefined. The limit is symmetric, so
            // -2147483648 is refused as well.
            if (const auto number = textToNumber(text);
                number && std::trunc(*number) == *number &&
                std::abs(*number) <= std::numeric_limits<std::int32_t>::max())
                return static_cast<std::int32_t>(*number);
            break;
        case Number:
            if (const auto number = textToNumber(text); number && std::isfinite(*number))
                return *number;
            break;
        case Moment:
            if (const auto moment = readMoment(text)) return *moment;
            break;
        case Flag:
            if (value.is_boolean()) return value;
            break;
        case Texts:
            if (!value.is_array()) break;
            // Elements are converted under the name of the list, so that a refusal names a member
            // that the sender can find. A null element is refused here, unlike a null member,
            // which load treats as absent.
            for (const json& one : value) list.push_back(convert({field.name, Text}, one));
            return list;
        case Object:
            if (value.is_object()) return load(value, field.fields);
            break;
        case Objects:
            if (!value.is_array()) break;
            for (const json& one : value)
                list.push_back(convert({field.name, Object, 0, {}, field.fields}, one));
            return list;
    }
    // Reached by every break above, that is, whenever the value does not suit the kind.
    refuse(field, value);
}

// Every field, null for those that are not there.
json load(const json& object, std::span<const Field> fields) {
    json loaded;
    // The loop goes over the table and not over the object, so members that the table does not
    // know are ignored without an error.
    for (const Field& field : fields) {
        const auto member = object.find(field.name);
        // An explicit null counts as absent, also for required fields.
        const bool isThere = member != object.end() && !member->is_null();
        if (!isThere && !field.missed.empty()) throw std::runtime_error(std::string(field.missed));
        loaded[std::string(field.name)] = isThere ? convert(field, *member) : json();
    }
    return loaded;
}

// For the log.
void describe(const json& loaded, std::span<const Field> fields, const std::string& indent,
              std::string& out) {
    for (const Field& field : fields) {
        // The constant operator[] demands that the key exists. It does, because load stores a null
        // for what is absent; the same holds for the other lookups in a loaded copy.
        const json& value = loaded[std::string(field.name)];
        out += fmt::format("{}{}: ", indent, field.name);
        if (value.is_null()) {
            out += "NULL\n";
        } else if (field.kind == Object) {
            // The argument appends the line break before the nested call starts to write, and
            // passes on the same string.
            describe(value, field.fields, indent + "  ", out += '\n');
        } else if (field.kind == Texts) {
            out += '\n';
            for (const json& text : value)
                out += fmt::format("{} {}\n", indent, text.get<std::string>());
        } else if (field.kind == Objects) {
            out += '\n';
            for (const json& one : value)
                describe(one, field.fields, indent + "  ", out += "[ITEM]: \n");
        } else if (field.kind == Number) {
            out += fmt::format("{:.6f}\n", value.get<double>());
        } else if (field.kind == Moment) {
            out += dateToText(value.get<double>()).value_or("") + "\n";
        } else {
            out += (field.kind == Text ? value.get<std::string>() : value.dump()) + "\n";
        }
    }
}

TTLVTag tagOf(const Field& field, const json& value) {
    using enum TTagType;
    // The kind alone picks the type of the tag. Number and Flag fields have no tag number in the
    // tables, so what gets to the last return is text.
    if (field.kind == Integer) return MakeTag(field.tag, {.TagType = ttByte, .IntValue = value});
    if (field.kind == Moment)
        return MakeTag(field.tag, {.TagType = ttUnixTime, .DateTimeValue = value});
    return MakeTag(field.tag, {.TagType = ttString, .StrValue = value});
}

// Single tags go out before containers.
TTLVTags tagsOf(const json& loaded, std::span<const Field> fields) {
    TTLVTags tags, containers;
    for (const Field& field : fields) {
        const json& value = loaded[std::string(field.name)];
        // An object without a tag number is skipped along with its members, which is why itemFrom
        // handles industry_property separately.
        if (field.tag == 0 || value.is_null()) continue;
        if (field.kind == Object) {
            TTLVTag container = MakeTag(field.tag, {.TagType = TTagType::ttSTLV});
            container.Items = tagsOf(value, field.fields);
            containers.push_back(std::move(container));
        } else if (field.kind == Texts) {
            // Each text becomes a tag of its own with the same number: two phones give two tags
            // 1171.
            for (const json& text : value) tags.push_back(tagOf(field, text));
        } else {
            tags.push_back(tagOf(field, value));
        }
    }
    // A receipt's customer stands before cashier in the table, yet 1021 goes out first and
    // container 1256 follows all single tags.
    std::ranges::move(containers, std::back_inserter(tags));
    return tags;
}

// The register refuses an empty one, and a receipt would be open by then.
void checkSingleTags(const json& loaded, std::span<const Field> fields) {
    for (const Field& field : fields) {
        const json& value = loaded[std::string(field.name)];
        // Looks at the fields of the given table only and does not descend into objects.
        const bool isEmpty = (field.kind == Text && value == "") ||
                             (field.kind == Texts && std::ranges::find(value, "") != value.end());
        if (field.tag && isEmpty) throw InvalidProperty(field.name);
    }
}

// Empty when the member is absent, which callers can tell from a sum of zero. A number that does
// not fit the currency type is an error that names the member.
std::optional<Currency> sumIn(const json& loaded, const char* name) {
    const json& value = loaded[name];
    if (value.is_null()) return std::nullopt;
    const auto sum = numberToCurrency(value);
    if (!sum) throw InvalidProperty(name);
    return Currency{sum->int64};
}

int integerIn(const json& loaded, const char* name, int otherwise) {
    const json& value = loaded[name];
    return value.is_null() ? otherwise : value.get<int>();
}

// The two numberings differ: "out" opens a check of type 1 but is operation 3, and only
// "in_return" has the same number in both.
constexpr struct {
    std::string_view name;
    int openCheckType, operationType;
} operationTypes[] = {{"in", 0, 1}, {"out", 1, 3}, {"in_return", 2, 2}, {"out_return", 3, 4}};

int VatTypeToDrv(int type) {
    // Indexed by the type from the JSON; the leading 0 only fills the unused index. Type 3 becomes
    // 5 and type 5 becomes 3, while anything outside 1 to 6 becomes 0.
    constexpr int taxes[] = {0, 1, 2, 5, 6, 3, 4};
    return type > 0 && type < std::ssize(taxes) ? taxes[type] : 0;
}

TTLVTag exciseTag(Currency excise) {
    constexpr int number = 1229, size = 6;
    // Tested first, as the sum is then written as a plain binary number.
    if (excise.units < 0) throw InvalidProperty("excise");
    // Currency counts ten-thousandths, so 12.50 is 125000 units and goes out as 1250. What is
    // below a kopeck is cut off.
    return MakeTag(number, {.TagType = TTagType::ttVLN,
                            .BinValue = IntToBin(excise.units / 100, 8),  // kopecks
                            .ValueLength = size});
}

TCheckItemRec itemFrom(const json& loaded) {
    TCheckItemRec result;
    result.name = loaded["name"];
    // Can be dereferenced because price is a required field: load has already thrown if it was
    // absent.
    result.price = *sumIn(loaded, "price");
    result.quantity = loaded["quantity"];
    result.Tax = VatTypeToDrv(loaded["vat_type"]);
    // An absent member keeps the default that TCheckItemRec sets.
    result.payment_method_type =
        integerIn(loaded, "payment_method_type", result.payment_method_type);
    result.payment_attribute_type =
        integerIn(loaded, "payment_attribute_type", result.payment_attribute_type);
    result.total = sumIn(loaded, "total");
    result.vat_total = sumIn(loaded, "vat_total");

    // The order of the calls to add is the order of the item's tags: measure, fraction, excise,
    // those from the table, and last the industry property.
    const auto add = [&](const TTLVTags& tags) {
        result.Tags.insert(result.Tags.end(), tags.begin(), tags.end());
    };
    // An absent measurement and a 0 are alike: neither makes a tag.
    if (const int unit = integerIn(loaded, "measurement", 0)) add({MakeMeasureUnitTag(unit)});
    if (const json& part = loaded["fraction"]; !part.is_null()) {
        // Replaces the quantity read above, so the one from the JSON has no effect next to a
        // fraction, though it must still be present.
        result.quantity = 1;  // of which the part is sold
        add(MakeFractionTags(part["numerator"].dump(), part["denominator"].dump()));
    }
    if (const auto excise = sumIn(loaded, "excise")) add({exciseTag(*excise)});
    checkSingleTags(loaded, item);
    add(tagsOf(loaded, item));
    // Its row in the item table has tag 0, so the two calls above passed over its members.
    if (const json& industry = loaded["industry_property"]; !industry.is_null()) {
        checkSingleTags(industry, industryProperty);
        add(tagsOf(industry, industryProperty));
    }
    // Both the object and its list may be absent. The codes arrive in Base64 and are kept as
    // bytes.
    if (const json& codes = loaded["item_code"]; !codes.is_null() && !codes["codes"].is_null())
        for (const json& code : codes["codes"])
            result.MarkingCodes.push_back(DecodeBase64(code.get<std::string>()));
    return result;
}

json parse(const std::string& text) try {
    json parsed = ParseOutsideJson<json>(text);
    // The parser may also report a failure by a discarded value and not by an exception; both end
    // as a runtime_error.
    if (parsed.is_discarded()) throw std::runtime_error("Json parse error");
    return parsed;
} catch (const EDriverError& error) {
    // Its code would tell of a sale that may have been made.
    throw std::runtime_error(error.what());
}

}  // namespace

TCheckParamsRec LoadCheckParams(const std::string& text) {
    const json parsed = parse(text);
    // An unnamed field of kind Object wraps the table, so a text whose root is an array or a
    // number is refused in the same way as a wrong member.
    const json loaded = convert({"", Object, 0, {}, check}, parsed);
    // The description is built only when the log is on, since it walks the whole receipt.
    if (Logger().Enabled()) {
        std::string description;
        describe(loaded, check, "", description);
        Logger().Write(LogLevel::Debug, "TDeclarativeCheck Parsed:\n" + description);
    }

    const auto operation =
        std::ranges::find(operationTypes, loaded["operation_type"].get<std::string>(),
                          [](const auto& row) { return row.name; });
    if (operation == std::end(operationTypes))
        throw std::runtime_error("unknown operation_type value");
    TCheckParamsRec result;
    result.OpenCheckType = operation->openCheckType;
    result.OperationType = operation->operationType;
    result.tax_system_type = loaded["tax_system_type"];
    result.rounding = integerIn(loaded, "rounding", 0);
    // Here, unlike in an item, an absent sum simply counts as zero.
    const auto sum = [&](const char* name) { return sumIn(loaded, name).value_or(Currency()); };
    result.total_cash = sum("total_cash");
    result.total_cashless = sum("total_cashless");
    result.total_prepay = sum("total_prepay");
    result.total_postpay = sum("total_postpay");
    result.total_counter_grant = sum("total_counter_grant");
    result.vat_sums = {sum("vat1_sum"), sum("vat2_sum"), sum("vat3_sum"),
                       sum("vat4_sum"), sum("vat5_sum"), sum("vat6_sum")};
    // Runs before the tags are made, so an empty text stops the reading with the name of its
    // member.
    checkSingleTags(loaded, check);
    result.Tags = tagsOf(loaded, check);
    for (const json& one : loaded["items"]) result.items.push_back(itemFrom(one));
    // print_document stays empty unless the JSON gives it, so that the caller can tell "not said"
    // from false.
    if (const json& options = loaded["__meta__"];
        !options.is_null() && !options["print_document"].is_null())
        result.print_document = options["print_document"].get<bool>();
    return result;
}

std::string TDeclarativeAnswer::ToJSON() const {
    json answer;
    // Any code other than 0 gives the error form, and the fields of the receipt are then left out.
    if (error_code != 0) {
        answer = {{"status", "error"},
                  {"error", {{"code", error_code}, {"description", error_description}}}};
    } else {
        // A date that cannot be split falls back to a default DateTime, so the answer is still
        // produced.
        const DateTime t = fromDate(document_datetime).value_or(DateTime());
        const double sum = static_cast<double>(change.units) / 10'000;
        // A whole amount of change goes out as an integer: 50000 units give 5, and 125000 give
        // 12.5.
        answer = {{"status", "done"},
                  {"result",
                   {{"number", document_number},
                    {"fp", fp},
                    {"datetime", fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}.000Z", t.year,
                                             t.month, t.day, t.hour, t.minute, t.second)},
                    {"change", change.units % 10'000 ? json(sum) : json(change.units / 10'000)},
                    {"session_number", session_number},
                    {"check_number_in_session", check_number_in_session},
                    {"serial_number", serial_number},
                    {"inn", inn},
                    {"rnm", rnm},
                    {"fs_serial_number", fs_serial_number},
                    {"ofd_inn", ofd_inn},
                    {"tax_office_url", tax_office_url}}}};
    }
    // One line without indentation. Bytes that are not valid UTF-8 are replaced, where the default
    // handler would throw and lose the answer of a finished sale.
    return answer.dump(-1, ' ', false, json::error_handler_t::replace);
}

}  // namespace talvex
