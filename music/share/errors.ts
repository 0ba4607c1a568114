/** How the shared folder tells its failures: the page chooses its text by the code. */
import { CodedError, errorCode } from "../../shared/errors";

const UNAVAILABLE = "OneDrive ist gerade nicht erreichbar. Vorhandene Katalogdaten bleiben erhalten.";
const messages: Readonly<Record<string, string>> = {
  onedrive_link_invalid: "Bitte einen gültigen OneDrive-Freigabelink für Klangfach einfügen.",
  onedrive_share_unsupported: "Diese OneDrive-Freigabe wird von diesem Zugriffsweg noch nicht unterstützt.",
  onedrive_folder_required: "Bitte genau den Ordner Klangfach im OneDrive-Hauptverzeichnis freigeben.",
  onedrive_folder_not_root: "Klangfach muss direkt im OneDrive-Hauptverzeichnis liegen.",
  onedrive_folder_missing: "Der freigegebene OneDrive-Ordner Klangfach wurde nicht gefunden.",
  onedrive_link_expired:
    "Der OneDrive-Freigabelink ist nicht mehr verfügbar. Bitte einen aktuellen Link prüfen.",
  onedrive_auth_required:
    "Microsoft verlangt eine Anmeldung. Diese Freigabe kann hier noch nicht verbunden werden; eine unterstützte Freigabe oder die lokale Synchronisationskopie verwenden.",
  onedrive_access: "Microsoft verweigert den Zugriff auf diesen Ordner. Bitte die Freigabe prüfen.",
  onedrive_unavailable: UNAVAILABLE,
  onedrive_busy: "OneDrive ist ausgelastet. Bitte später erneut versuchen.",
  onedrive_listing: "Der OneDrive-Bestand konnte nicht vollständig bestätigt werden.",
  onedrive_source_changed:
    "Der Freigabelink verweist auf einen anderen Bestand. Bitte die Quelle erneut prüfen.",
  source_settings_reenter:
    "Die geschützte OneDrive-Einstellung ist auf diesem PC nicht lesbar. Bitte den Freigabelink erneut eintragen.",
  source_storage_unavailable: "Windows kann die OneDrive-Einstellung gerade nicht sicher speichern.",
  source_cancelled: "Die Quellenprüfung wurde abgebrochen.",
};

export function sourceError3000(code = "onedrive_unavailable"): CodedError {
  return new CodedError(code, messages[code] ?? UNAVAILABLE);
}

/** A failure as it may leave the share: whatever else went wrong, it was out of reach. No message tells an address. */
export function preservedError(error: unknown): CodedError {
  const isOwn = error instanceof CodedError && /^(?:onedrive_|source_|busy)/.test(errorCode(error) ?? "");
  return isOwn ? error : sourceError3000();
}

/** Says something about the way to the folder, nothing about a file in it. */
const PASSING: ReadonlySet<string | undefined> = new Set([
  "onedrive_unavailable",
  "onedrive_busy",
  "source_cancelled",
]);

export function isPassing(code: string | undefined): boolean {
  return PASSING.has(code);
}
