/* Random numbers under the name by which newer programs ask for them and which this Wine doesn't know yet. */
#include <windows.h>
#include <ntsecapi.h>

__declspec(dllexport) BOOL WINAPI ProcessPrng(PBYTE buffer, SIZE_T size) {
  return RtlGenRandom(buffer, (ULONG)size);
}
