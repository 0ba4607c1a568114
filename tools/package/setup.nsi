; The set-up program: unpacks the program package, and leaves all else to the installer in it.
Unicode true
Target amd64-unicode
Name "Klangfach"
OutFile "${OUTPUT}"
Icon "${ICON}"
RequestExecutionLevel user
SetCompressor ${COMPRESSOR}
ManifestDPIAware true
BrandingText "Klangfach ${VERSION}"
VIProductVersion "${VERSION}.0"
VIAddVersionKey "ProductName" "Klangfach"
VIAddVersionKey "FileDescription" "Klangfach Setup"
VIAddVersionKey "FileVersion" "${VERSION}"
VIAddVersionKey "LegalCopyright" "Klangfach"

!define REGISTRY "Software\Klangfach"
!define MUI_ICON "${ICON}"
!define MUI_FINISHPAGE_RUN "$INSTDIR\Klangfach.exe"
!include "MUI2.nsh"
!insertmacro MUI_PAGE_DIRECTORY
!insertmacro MUI_PAGE_INSTFILES
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_LANGUAGE "German"
!insertmacro MUI_LANGUAGE "English"
!insertmacro MUI_LANGUAGE "Greek"
!insertmacro MUI_LANGUAGE "Dutch"
!insertmacro MUI_LANGUAGE "French"
!insertmacro MUI_LANGUAGE "Spanish"
!insertmacro MUI_LANGUAGE "Portuguese"
!insertmacro MUI_LANGUAGE "Russian"

Var Registered
Var First
Var Script

; The program of the package runs its own installer as a script, without opening.
!macro RunInstaller WORDS
  System::Call 'kernel32::SetEnvironmentVariable(t "ELECTRON_RUN_AS_NODE", t "1")'
  System::Call 'kernel32::SetEnvironmentVariable(t "DIZ_INSTALL_LANGUAGE3000", t "$LANGUAGE")'
  nsExec::ExecToLog '"$PLUGINSDIR\package\Klangfach\Klangfach.exe" "$Script" ${WORDS}'
  Pop $0
  System::Call 'kernel32::SetEnvironmentVariable(t "ELECTRON_RUN_AS_NODE", t n)'
!macroend

Function .onInit
  !insertmacro MUI_LANGDLL_DISPLAY
  InitPluginsDir
  ReadRegStr $Registered HKCU "${REGISTRY}" "Folder"
  ReadRegStr $First HKCU "${REGISTRY}" "FirstFolder"
  ; A folder named on the command line stays.
  StrCmp $INSTDIR "" 0 done
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\Klangfach"
  StrCmp $Registered "" done
  StrCpy $INSTDIR $Registered
done:
FunctionEnd

Section
  SetOutPath "$PLUGINSDIR\package"
  File /r "${PACKAGE}/*"
  SetOutPath "$PLUGINSDIR"
  StrCpy $Script "$PLUGINSDIR\package\Klangfach\resources\app\installer2100.js"
  !insertmacro RunInstaller '--install "$PLUGINSDIR\package" "$INSTDIR" ${DIGEST} "$PLUGINSDIR\result.ini" "$First" "$Registered"'
  ReadINIStr $1 "$PLUGINSDIR\result.ini" "Result" "ok"
  StrCmp $1 "1" installed
  ReadINIStr $2 "$PLUGINSDIR\result.ini" "Result" "error"
  DetailPrint "$2"
  MessageBox MB_OK|MB_ICONSTOP "$2" /SD IDOK
  SetErrorLevel 1
  Abort "$2"
installed:
  WriteRegStr HKCU "${REGISTRY}" "Folder" "$INSTDIR"
  StrCmp $First "" 0 done
  WriteRegStr HKCU "${REGISTRY}" "FirstFolder" "$INSTDIR"
done:
SectionEnd
