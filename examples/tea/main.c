// A till in plain C: sells one cup of tea.
//
//     tea ADDRESS PORT

#include <limits.h>
#include <locale.h>
#include <stdio.h>
#include <stdlib.h>
#include <uchar.h>

#include <talvex/talvex.h>

static void print(BSTR text) {
    char bytes[MB_LEN_MAX];
    mbstate_t state = {0};
    for (ULONG i = 0; i < SysStringLen(text); ++i) {
        const size_t count = c16rtomb(bytes, text[i], &state);
        if (count <= sizeof bytes) fwrite(bytes, 1, count, stdout);
    }
    putchar('\n');
}

typedef HRESULT (*TextProperty)(ITalvex49* till, BSTR value);
typedef HRESULT (*Method)(ITalvex49* till, LONG* result);

static void setText(ITalvex49* till, TextProperty property, const char16_t* value) {
    BSTR text = SysAllocString(value);
    property(till, text);
    SysFreeString(text);
}

// Ends the program with the register's reason when the call fails.
static void run(ITalvex49* till, Method method) {
    LONG result = -1;
    if (SUCCEEDED(method(till, &result)) && result == 0) return;
    BSTR reason = NULL;
    till->lpVtbl->Get_ResultCodeDescription(till, &reason);
    print(reason);
    SysFreeString(reason);
    till->lpVtbl->Release(till);
    exit(1);
}

int main(int count, char** arguments) {
    if (count != 3) {
        fputs("usage: tea ADDRESS PORT\n", stderr);
        return 2;
    }
    setlocale(LC_CTYPE, "C.UTF-8");

    ITalvex49* till = NULL;
    if (FAILED(CoCreateInstance(&CLSID_VXTalvex, NULL, &IID_ITalvex49, (void**)&till))) {
        BSTR reason = NULL;
        GetErrorInfo(NULL, &reason);
        print(reason);
        SysFreeString(reason);
        return 1;
    }
    const struct ITalvex49Vtbl* driver = till->lpVtbl;

    char16_t address[64] = {0};
    for (size_t i = 0; i < 63 && arguments[1][i]; ++i) address[i] = (char16_t)arguments[1][i];
    setText(till, driver->Set_IPAddress, address);
    driver->Set_UseIPAddress(till, VARIANT_TRUE);
    driver->Set_TCPPort(till, atoi(arguments[2]));
    driver->Set_ConnectionType(till, 6);  // TCP
    driver->Set_Password(till, 30);
    run(till, driver->Connect);

    const CURRENCY price = {120 * 10000}, cash = {150 * 10000};
    setText(till, driver->Set_StringForPrinting, u"Чашка чая");
    driver->Set_Quantity(till, 1);
    driver->Set_Price(till, price);
    run(till, driver->Sale);
    setText(till, driver->Set_StringForPrinting, u"Спасибо!");
    driver->Set_Summ1(till, cash);
    run(till, driver->CloseCheck);

    CURRENCY change = {0};
    driver->Get_Change(till, &change);
    printf("Sold a cup of tea; change: %d\n", (int)(change.int64 / 10000));
    driver->Release(till);
    return 0;
}
