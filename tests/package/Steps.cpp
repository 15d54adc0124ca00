// Does with one driver object what its input says, a line each: "Property = value" or "Method".

#include <iostream>
#include <string>

#include <talvex/client.h>
#include <talvex/talvex.h>

using namespace talvex;

// Every step goes through IDispatch by name, as a script would call it. The first step that fails
// ends the program with 1 and names its line.
int main() try {
    const auto till = create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49);
    for (std::string line; std::getline(std::cin, line);) {
        // Only the first " = " divides the line, so a value may contain another. Without one the
        // whole line is a method's name.
        const std::size_t end = line.find(" = ");
        const bool isMethod = end == line.npos;
        const std::u16string name = toUtf16(line.substr(0, end));
        const char16_t* const names[] = {name.c_str()};
        // A value is always passed as a string, whatever the type of the property.
        Variant value(isMethod ? "" : line.substr(end + 3)), result;
        DISPPARAMS params = {&value, nullptr, isMethod ? 0u : 1u, 0};
        DISPID id;
        if (FAILED(till->GetIDsOfNames(IID_NULL, names, 1, 0, &id)) ||
            FAILED(till->Invoke(id, IID_NULL, 0, isMethod ? DISPATCH_METHOD : DISPATCH_PROPERTYPUT,
                                &params, &result, nullptr, nullptr)))
            throw std::runtime_error(line + ": refused");
        // A method's own result code is checked as well, since Invoke can succeed where the
        // operation did not.
        if (isMethod && result.utf8() != "0")
            throw std::runtime_error(line + ": " + till.get(&ITalvex49::Get_ResultCodeDescription));
    }
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
