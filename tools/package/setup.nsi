; The set-up program: unpacks the program package, and leaves all else to the installer in it.
Unicode true
Target amd64-unicode
Name "Klangfach"
OutFile "${OUTPUT}"
Icon "${ICON}"
RequestExecutionLevel user
SetCompressor ${COMPRESSOR}
; Built again, it is the same.
SetDateSave off
ManifestDPIAware true
BrandingText "Klangfach ${VERSION}"
VIProductVersion "${VERSION}.0"
VIAddVersionKey "ProductName" "Klangfach"
VIAddVersionKey "FileDescription" "Klangfach Setup"
VIAddVersionKey "FileVersion" "${VERSION}"
VIAddVersionKey "LegalCopyright" "Klangfach"

; The style of a bar that only shows that something is going on.
!define PBS_MARQUEE 0x08
!define REGISTRY "Software\Klangfach"
!define MUI_ICON "${ICON}"
!define MUI_WELCOMEFINISHPAGE_BITMAP "${PICTURE}"
!define MUI_WELCOMEFINISHPAGE_BITMAP_STRETCH AspectFitHeight
!define MUI_LANGDLL_WINDOWTITLE "Klangfach"
!define MUI_LANGDLL_INFO "$(CHOOSE_LANGUAGE)"
; Whatever script Windows itself is set to.
!define MUI_LANGDLL_ALLLANGUAGES
!define MUI_FINISHPAGE_RUN "$INSTDIR\Klangfach.exe"
!define MUI_CUSTOMFUNCTION_GUIINIT Begin
!include "MUI2.nsh"
!include "FileFunc.nsh"
!include "WinVer.nsh"
!include "Win\COM.nsh"
!define MUI_PAGE_CUSTOMFUNCTION_LEAVE ProveFolder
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

LangString CHOOSE_LANGUAGE ${LANG_GERMAN} "Bitte die Sprache wählen."
LangString CHOOSE_LANGUAGE ${LANG_ENGLISH} "Please choose your language."
LangString CHOOSE_LANGUAGE ${LANG_GREEK} "Επιλέξτε τη γλώσσα σας."
LangString CHOOSE_LANGUAGE ${LANG_DUTCH} "Kies je taal."
LangString CHOOSE_LANGUAGE ${LANG_FRENCH} "Choisissez votre langue."
LangString CHOOSE_LANGUAGE ${LANG_SPANISH} "Elige tu idioma."
LangString CHOOSE_LANGUAGE ${LANG_PORTUGUESE} "Escolha o seu idioma."
LangString CHOOSE_LANGUAGE ${LANG_RUSSIAN} "Выберите свой язык."
LangString PREPARING ${LANG_GERMAN} "Klangfach wird vorbereitet …"
LangString PREPARING ${LANG_ENGLISH} "Preparing Klangfach …"
LangString PREPARING ${LANG_GREEK} "Προετοιμασία του Klangfach…"
LangString PREPARING ${LANG_DUTCH} "Klangfach wordt voorbereid …"
LangString PREPARING ${LANG_FRENCH} "Préparation de Klangfach…"
LangString PREPARING ${LANG_SPANISH} "Preparando Klangfach…"
LangString PREPARING ${LANG_PORTUGUESE} "A preparar o Klangfach…"
LangString PREPARING ${LANG_RUSSIAN} "Подготовка Klangfach…"
LangString INTERRUPTED ${LANG_GERMAN} "Die Installation wurde unterbrochen, vielleicht von einem Virenscanner. Sammlung und Musik sind unberührt. Bitte den Computer neu starten und das Setup noch einmal ausführen."
LangString INTERRUPTED ${LANG_ENGLISH} "The installation was interrupted, perhaps by a virus scanner. Your collection and your music are untouched. Please restart the computer and run the set-up again."
LangString INTERRUPTED ${LANG_GREEK} "Η εγκατάσταση διακόπηκε, ίσως από πρόγραμμα προστασίας από ιούς. Η συλλογή και η μουσική σας είναι άθικτες. Επανεκκινήστε τον υπολογιστή και εκτελέστε ξανά την εγκατάσταση."
LangString INTERRUPTED ${LANG_DUTCH} "De installatie is onderbroken, misschien door een virusscanner. Je collectie en je muziek zijn onaangeroerd. Start de computer opnieuw op en voer het installatieprogramma nog eens uit."
LangString INTERRUPTED ${LANG_FRENCH} "L’installation a été interrompue, peut-être par un antivirus. Votre collection et votre musique sont intactes. Redémarrez l’ordinateur et relancez l’installation."
LangString INTERRUPTED ${LANG_SPANISH} "La instalación se interrumpió, quizá por un antivirus. Tu colección y tu música están intactas. Reinicia el ordenador y vuelve a ejecutar el instalador."
LangString INTERRUPTED ${LANG_PORTUGUESE} "A instalação foi interrompida, talvez por um antivírus. A sua coleção e a sua música estão intactas. Reinicie o computador e execute novamente o instalador."
LangString INTERRUPTED ${LANG_RUSSIAN} "Установка была прервана, возможно, антивирусом. Ваша коллекция и музыка не затронуты. Перезагрузите компьютер и запустите программу установки ещё раз."
LangString MOVED ${LANG_GERMAN} "Klangfach liegt nicht mehr in diesem Ordner:$\r$\n$Registered$\r$\n$\r$\nWurde er verschoben, bitte auf der nächsten Seite den neuen Ort wählen: Dort ist auch die Sammlung."
LangString MOVED ${LANG_ENGLISH} "Klangfach is no longer in this folder:$\r$\n$Registered$\r$\n$\r$\nIf it was moved, please choose its new place on the next page: your collection is there, too."
LangString MOVED ${LANG_GREEK} "Το Klangfach δεν βρίσκεται πια σε αυτόν τον φάκελο:$\r$\n$Registered$\r$\n$\r$\nΑν μετακινήθηκε, επιλέξτε στην επόμενη σελίδα τη νέα του θέση: εκεί είναι και η συλλογή σας."
LangString MOVED ${LANG_DUTCH} "Klangfach staat niet meer in deze map:$\r$\n$Registered$\r$\n$\r$\nIs de map verplaatst, kies dan op de volgende pagina de nieuwe plek: daar is ook je collectie."
LangString MOVED ${LANG_FRENCH} "Klangfach n’est plus dans ce dossier :$\r$\n$Registered$\r$\n$\r$\nS’il a été déplacé, choisissez son nouvel emplacement à la page suivante : votre collection s’y trouve aussi."
LangString MOVED ${LANG_SPANISH} "Klangfach ya no está en esta carpeta:$\r$\n$Registered$\r$\n$\r$\nSi se ha movido, elige su nuevo lugar en la página siguiente: allí está también tu colección."
LangString MOVED ${LANG_PORTUGUESE} "O Klangfach já não está nesta pasta:$\r$\n$Registered$\r$\n$\r$\nSe foi movido, escolha o novo local na página seguinte: a sua coleção também está lá."
LangString MOVED ${LANG_RUSSIAN} "Klangfach больше нет в этой папке:$\r$\n$Registered$\r$\n$\r$\nЕсли папку переместили, выберите её новое место на следующей странице: там же находится и коллекция."
LangString OLD_WINDOWS ${LANG_GERMAN} "Klangfach braucht Windows 10 oder neuer."
LangString OLD_WINDOWS ${LANG_ENGLISH} "Klangfach needs Windows 10 or newer."
LangString OLD_WINDOWS ${LANG_GREEK} "Το Klangfach χρειάζεται Windows 10 ή νεότερη έκδοση."
LangString OLD_WINDOWS ${LANG_DUTCH} "Klangfach heeft Windows 10 of nieuwer nodig."
LangString OLD_WINDOWS ${LANG_FRENCH} "Klangfach nécessite Windows 10 ou une version plus récente."
LangString OLD_WINDOWS ${LANG_SPANISH} "Klangfach necesita Windows 10 o una versión más reciente."
LangString OLD_WINDOWS ${LANG_PORTUGUESE} "O Klangfach precisa do Windows 10 ou de uma versão mais recente."
LangString OLD_WINDOWS ${LANG_RUSSIAN} "Для Klangfach нужна Windows 10 или более новая версия."
LangString FOREIGN_FOLDER ${LANG_GERMAN} "${FOREIGN_FOLDER_de}"
LangString FOREIGN_FOLDER ${LANG_ENGLISH} "${FOREIGN_FOLDER_en}"
LangString FOREIGN_FOLDER ${LANG_GREEK} "${FOREIGN_FOLDER_el}"
LangString FOREIGN_FOLDER ${LANG_DUTCH} "${FOREIGN_FOLDER_nl}"
LangString FOREIGN_FOLDER ${LANG_FRENCH} "${FOREIGN_FOLDER_fr}"
LangString FOREIGN_FOLDER ${LANG_SPANISH} "${FOREIGN_FOLDER_es}"
LangString FOREIGN_FOLDER ${LANG_PORTUGUESE} "${FOREIGN_FOLDER_pt}"
LangString FOREIGN_FOLDER ${LANG_RUSSIAN} "${FOREIGN_FOLDER_ru}"
LangString CLOSED_FOLDER ${LANG_GERMAN} "${CLOSED_FOLDER_de}"
LangString CLOSED_FOLDER ${LANG_ENGLISH} "${CLOSED_FOLDER_en}"
LangString CLOSED_FOLDER ${LANG_GREEK} "${CLOSED_FOLDER_el}"
LangString CLOSED_FOLDER ${LANG_DUTCH} "${CLOSED_FOLDER_nl}"
LangString CLOSED_FOLDER ${LANG_FRENCH} "${CLOSED_FOLDER_fr}"
LangString CLOSED_FOLDER ${LANG_SPANISH} "${CLOSED_FOLDER_es}"
LangString CLOSED_FOLDER ${LANG_PORTUGUESE} "${CLOSED_FOLDER_pt}"
LangString CLOSED_FOLDER ${LANG_RUSSIAN} "${CLOSED_FOLDER_ru}"
LangString NETWORK_FOLDER ${LANG_GERMAN} "${NETWORK_FOLDER_de}"
LangString NETWORK_FOLDER ${LANG_ENGLISH} "${NETWORK_FOLDER_en}"
LangString NETWORK_FOLDER ${LANG_GREEK} "${NETWORK_FOLDER_el}"
LangString NETWORK_FOLDER ${LANG_DUTCH} "${NETWORK_FOLDER_nl}"
LangString NETWORK_FOLDER ${LANG_FRENCH} "${NETWORK_FOLDER_fr}"
LangString NETWORK_FOLDER ${LANG_SPANISH} "${NETWORK_FOLDER_es}"
LangString NETWORK_FOLDER ${LANG_PORTUGUESE} "${NETWORK_FOLDER_pt}"
LangString NETWORK_FOLDER ${LANG_RUSSIAN} "${NETWORK_FOLDER_ru}"

; The program renews it at each start, and knows it by its name.
!define SHORTCUTS "$SMPROGRAMS\Velquor-Software"
!define SHORTCUT "${SHORTCUTS}\Klangfach.lnk"

Var Registered
Var First
Var Script

; The program of the package runs its own installer as a script, without opening.
!macro RunInstaller WORDS
  System::Call 'kernel32::SetEnvironmentVariable(t "ELECTRON_RUN_AS_NODE", t "1")'
  System::Call 'kernel32::SetEnvironmentVariable(t "DIZ_INSTALL_LANGUAGE3000", t "$LANGUAGE")'
  nsExec::Exec '"$PLUGINSDIR\package\Klangfach\Klangfach.exe" "$Script" ${WORDS}'
  Pop $0
  ; Given as a text, "nothing" would leave it there, empty, and the program would open no window.
  System::Call 'kernel32::SetEnvironmentVariable(t "ELECTRON_RUN_AS_NODE", p 0)'
!macroend

Function .onInit
  !insertmacro MUI_LANGDLL_DISPLAY
  ; The chosen language holds from the end of this function on. Without a window there is none to choose.
  IfSilent 0 done
  Call Begin
done:
FunctionEnd

Function Begin
  ${IfNot} ${AtLeastWin10}
    MessageBox MB_OK|MB_ICONSTOP "$(OLD_WINDOWS)" /SD IDOK
    SetErrorLevel 1
    Quit
  ${EndIf}
  InitPluginsDir
  ReadRegStr $Registered HKCU "${REGISTRY}" "Folder"
  ReadRegStr $First HKCU "${REGISTRY}" "FirstFolder"
  ; A folder named on the command line stays.
  StrCmp $INSTDIR "" 0 done
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\Klangfach"
  StrCmp $Registered "" unknown
  StrCpy $0 $Registered
  Call HoldsProgram
  StrCmp $1 "" 0 found
  Call FollowShortcut
  Call HoldsProgram
  StrCmp $1 "" 0 found
  MessageBox MB_OK|MB_ICONINFORMATION "$(MOVED)" /SD IDOK
  Goto done
unknown:
  ; Only who had an earlier version waits until the installer can be asked for its folder.
  IfFileExists "$APPDATA\Klangfach\kf-portable-data-v1.json" earlier
  IfFileExists "$LOCALAPPDATA\Velquor-Software\*.*" earlier done
earlier:
  ${IfNot} ${Silent}
    ; Left alone, the upper line would be English.
    Banner::show /set 76 "$(PREPARING)" " "
  ${EndIf}
  Call Unpack
  !insertmacro RunInstaller '--detect "$PLUGINSDIR\result.ini" "$First" ""'
  ${IfNot} ${Silent}
    Banner::destroy
  ${EndIf}
  ReadINIStr $0 "$PLUGINSDIR\result.ini" "Result" "target"
  StrCmp $0 "" done
found:
  StrCpy $INSTDIR $0
done:
FunctionEnd

; $1 is empty where the folder $0 holds no Klangfach, not even what an interrupted update leaves of it.
Function HoldsProgram
  StrCpy $1 ""
  StrCmp $0 "" done
  IfFileExists "$0\Klangfach.exe" held
  IfFileExists "$0\Updatesicherung\*.*" 0 done
held:
  StrCpy $1 "held"
done:
FunctionEnd

; People may move the program folder wherever they like. $0 is the folder from which it was last opened, if any is known.
Function FollowShortcut
  StrCpy $0 ""
  !insertmacro ComHlpr_CreateInProcInstance ${CLSID_ShellLink} ${IID_IShellLink} r2 ""
  IntPtrCmp $2 0 done
  ${IUnknown::QueryInterface} $2 '("${IID_IPersistFile}", .r3)'
  IntPtrCmp $3 0 close
  ${IPersistFile::Load} $3 '("${SHORTCUT}", 0)'
  ${IShellLink::GetPath} $2 '(.r0, ${NSIS_MAX_STRLEN}, 0, 0)'
  ${IUnknown::Release} $3 ""
close:
  ${IUnknown::Release} $2 ""
  ${GetParent} "$0" $0
done:
FunctionEnd

Function Unpack
  StrCmp $Script "" 0 done
  SetOutPath "$PLUGINSDIR\package"
  File /r "${PACKAGE}/*"
  SetOutPath "$PLUGINSDIR"
  StrCpy $Script "$PLUGINSDIR\package\Klangfach\resources\app\installer2100.js"
done:
FunctionEnd

; The installer would refuse it too, but only after everything was unpacked.
Function ProveFolder
  ; Its pages can't: Chromium's sandbox starts no process from there.
  StrCpy $0 $INSTDIR 2
  StrCmp $0 "\\" network
  StrCpy $0 "$0\"
  System::Call 'kernel32::GetDriveType(t r0) i .r1'
  StrCmp $1 4 0 local
network:
  MessageBox MB_OK|MB_ICONEXCLAMATION "$(NETWORK_FOLDER)"
  Abort
local:
  ; It works in a folder beside the chosen one.
  StrCpy $0 $INSTDIR
up:
  ${GetParent} "$0" $0
  StrCmp $0 "" writable
  IfFileExists "$0\*.*" 0 up
  ClearErrors
  CreateDirectory "$0\.diz-setup-$HWNDPARENT"
  RMDir "$0\.diz-setup-$HWNDPARENT"
  IfErrors 0 writable
  MessageBox MB_OK|MB_ICONEXCLAMATION "$(CLOSED_FOLDER)"
  Abort
writable:
  StrCpy $0 $INSTDIR
  Call HoldsProgram
  StrCmp $1 "" 0 done
  FindFirst $0 $1 "$INSTDIR\*.*"
next:
  StrCmp $1 "" empty
  StrCmp $1 "." skip
  StrCmp $1 ".." skip
  FindClose $0
  MessageBox MB_OK|MB_ICONEXCLAMATION "$(FOREIGN_FOLDER)"
  Abort
skip:
  FindNext $0 $1
  Goto next
empty:
  FindClose $0
done:
FunctionEnd

; How far the installer is, nobody knows, and a bar that stands still would look like the end. Takes 1 or 0.
Function MoveBar
  Pop $1
  IfSilent done
  FindWindow $2 "#32770" "" $HWNDPARENT
  GetDlgItem $2 $2 1004
  StrCmp $1 1 0 stop
  ${NSD_AddStyle} $2 ${PBS_MARQUEE}
  SendMessage $2 ${PBM_SETMARQUEE} 1 0
  Goto done
stop:
  SendMessage $2 ${PBM_SETMARQUEE} 0 0
  ${NSD_RemoveStyle} $2 ${PBS_MARQUEE}
done:
FunctionEnd

Section
  ; What is unpacked, the program and the saved state of it.
  AddSize ${KILOBYTES}
  Call Unpack
attempt:
  Delete "$PLUGINSDIR\result.ini"
  DetailPrint "$(PREPARING)"
  Push 1
  Call MoveBar
  !insertmacro RunInstaller '--install "$PLUGINSDIR\package" "$INSTDIR" ${DIGEST} "$PLUGINSDIR\result.ini" "$First" "$Registered"'
  Push 0
  Call MoveBar
  ReadINIStr $1 "$PLUGINSDIR\result.ini" "Result" "ok"
  StrCmp $1 "1" installed
  ReadINIStr $2 "$PLUGINSDIR\result.ini" "Result" "text"
  ReadINIStr $3 "$PLUGINSDIR\result.ini" "Result" "advice"
  StrCmp $2 "" 0 +2
  StrCpy $2 "$(INTERRUPTED)"
  DetailPrint "$2"
  StrCmp $3 "" failed
  DetailPrint "$3"
  StrCpy $2 "$2$\r$\n$\r$\n$3"
failed:
  ; Most of it can be put right meanwhile: an open window, a held file, a full drive.
  MessageBox MB_RETRYCANCEL|MB_ICONSTOP "$2" /SD IDCANCEL IDRETRY attempt
  SetErrorLevel 1
  Abort
installed:
  WriteRegStr HKCU "${REGISTRY}" "Folder" "$INSTDIR"
  StrCmp $First "" 0 done
  WriteRegStr HKCU "${REGISTRY}" "FirstFolder" "$INSTDIR"
done:
  ; What is opened from here works in this folder, as the shortcut's program does, and not in one that soon goes.
  SetOutPath "$INSTDIR"
  CreateDirectory "${SHORTCUTS}"
  StrCpy $0 "$INSTDIR\resources\app\assets\klangfach-desktop.ico"
  CreateShortcut "${SHORTCUT}" "$INSTDIR\Klangfach.exe" "" "$0" 0 SW_SHOWNORMAL "" "Klangfach"
SectionEnd
