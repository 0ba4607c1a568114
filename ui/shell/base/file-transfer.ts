/** Saves and opens the user's files through the host's dialogs; one that the user closes fails with "aborted". */

import type { PickedFile } from "../../../documents/picked-file";
import { base64Blocks, bytesToBase64, maxTextFileBytes } from "../../../shared/base64";
import type { BridgeEventName, KFNative } from "../../../shared/bridge";
import { FILE_NOT_READ, FILE_TOO_LARGE, TEXT_TOO_LARGE } from "../../../shared/errors";
import { fromParts, type LongText, textParts } from "../../../shared/long-text";
import { forEachInSlices } from "../../../shared/slices";
import { utf8Length } from "../../../shared/utf8";
import { handOver } from "./bridge";
import { type BusyFlags, runAlone } from "./busy-flags";

interface FileTransfer {
  exportTextFile(name: string, text: LongText, mime: string): Promise<void>;
  exportBinaryFile(name: string, bytes: Uint8Array, mime: string): Promise<void>;
  pickFileContent(): Promise<PickedFile>;
}

const MOST_BYTES = 60 * 1024 * 1024;
const NOT_SAVED = "Datei nicht gespeichert";
const NOT_SAVED_HELP =
  "Vielleicht ist dort kein Platz mehr, oder die Datei ist in einem anderen Programm geöffnet. Wähle einen anderen Ort oder Namen.";

export function createFileTransfer(flags: BusyFlags): FileTransfer {
  function save(call: () => void, prepare?: () => Promise<void>): Promise<void> {
    const refusal = () => new Error("Dateiausgabe läuft bereits");
    return runAlone(flags, "fileOutputBusy", refusal, async () => {
      if (prepare) await prepare();
      const { detail } = await answerOf(["kf-export"], call);
      if (detail.success) return;
      const { advice = NOT_SAVED_HELP, error = NOT_SAVED } = detail;
      throw new Error(error === NOT_SAVED ? `${NOT_SAVED}\n${advice}` : error);
    });
  }

  return {
    exportTextFile(name, text, mime) {
      let content = "";
      return save(
        () => hostOperation("exportFile", NOT_SAVED)(name, content, mime),
        async () => {
          await checkText(text);
          content = await handOver(text);
        },
      );
    },

    async exportBinaryFile(name, bytes, mime) {
      if (bytes.length > MOST_BYTES) throw new Error(FILE_TOO_LARGE);
      const exportFileBytes = hostOperation("exportFileBytes", "Binäre Dateiausgabe ist nicht verfügbar.");
      let base64 = "";
      await save(
        () => exportFileBytes(name, base64, mime),
        async () => {
          const parts: string[] = [];
          await forEachInSlices(base64Blocks(bytes), (block) => parts.push(bytesToBase64(block)));
          base64 = await handOver(fromParts(parts));
        },
      );
    },

    pickFileContent() {
      const refusal = () => new Error("Dateiauswahl läuft bereits");
      return runAlone(flags, "filePickerBusy", refusal, async () => {
        const { detail } = await answerOf(
          ["kf-import", "kf-import-error"],
          hostOperation("importFile", FILE_NOT_READ),
        );
        if ("message" in detail) throw new Error(detail.message || FILE_NOT_READ);
        const { name, content, base64 } = detail;
        return { name: name || "Sicherung.json", content, ...(base64 !== undefined && { base64 }) };
      });
    },
  };
}

/** Fails for a text that no file can hold. */
async function checkText(text: LongText): Promise<void> {
  let left = maxTextFileBytes;
  await forEachInSlices(textParts(text), (part) => {
    left -= utf8ByteLength(part, left);
  });
}

function hostOperation<Name extends keyof KFNative>(name: Name, whenAbsent: string): KFNative[Name] {
  const operation = window.KFNative?.[name];
  if (!operation) throw new Error(whenAbsent);
  return operation;
}

/** Calls the host and waits for the first of the events. The host always answers, so there is no time-out. */
function answerOf<Name extends BridgeEventName>(
  events: readonly Name[],
  call: () => void,
): Promise<WindowEventMap[Name]> {
  return new Promise((resolve, reject) => {
    const waiting = new AbortController();
    for (const name of events) {
      window.addEventListener(
        name,
        (event) => {
          waiting.abort();
          resolve(event);
        },
        { signal: waiting.signal },
      );
    }
    try {
      call();
    } catch (error) {
      waiting.abort();
      reject(error);
    }
  });
}

/** How long the text is as a file. Fails for more than the limit, and for half a character, which no file can hold. */
export function utf8ByteLength(text: string, limit = maxTextFileBytes): number {
  if (!text.isWellFormed()) throw new Error("Ungültiger Unicode-Text");
  const bytes = utf8Length(text);
  if (bytes > limit) throw new Error(TEXT_TOO_LARGE);
  return bytes;
}
