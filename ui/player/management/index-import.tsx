/** Takes over a list of music files that was made elsewhere. */
import { FileInput } from "lucide-react";
import { useState } from "react";
import { errorCode, errorMessage } from "../../../shared/errors";
import { indexFailureTexts, indexImportTexts } from "../../../texts/music/index-import";
import { keyedText, translationIn } from "../../../texts/read";
import { formatCount } from "../../shell/base/format-count";
import type { MusicPage } from "../page/state";
import { requestMusic1500 } from "../request";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";

async function importIndex(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    try {
      const answer = await requestMusic1500("importIndex1990");
      if ("records" in answer) page.openDialog({ importedIndex: answer.records });
    } catch (error) {
      const reason = indexFailure(error, page.language());
      if (reason === undefined) throw error;
      page.state.set({ errorNotice: reason });
    }
  });
}

/** What is wrong with the chosen file, if that is what went wrong. */
function indexFailure(error: unknown, language: string): string | undefined {
  const message = errorCode(error) === "update_zip" ? "Ungültige Musikindex-Datei" : errorMessage(error);
  const [, text = "", line = ""] = /^(.*?)( \d+)?\.?$/.exec(message) ?? [];
  if (!indexFailureTexts.has(text)) return undefined;
  return `${translationIn(indexFailureTexts, language, text) ?? text}${line}.`;
}

export function IndexImportButton() {
  const page = useMusicPage();
  const isBlocked = useIsBlocked();
  const [isRunning, setRunning] = useState(false);

  async function start(): Promise<void> {
    setRunning(true);
    await importIndex(page);
    setRunning(false);
  }

  return (
    <button
      type="button"
      className="flat index-import"
      data-field-code="5.2.91"
      disabled={isBlocked}
      aria-busy={isRunning}
      onClick={() => void start()}
    >
      {isRunning ? <span className="spinner" aria-hidden /> : <FileInput aria-hidden />}
      {keyedText(indexImportTexts, page.language(), "import")}
    </button>
  );
}

/** The titles show after the next start, so this stays until somebody has read it. */
export function ImportedIndexDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const records = usePageState((state) => state.dialogs.importedIndex);
  const label = (key: string) => keyedText(indexImportTexts, page.language(), key);
  return (
    <MusicDialog1500 t={text} title={label("import")} onClose={() => page.closeDialog("importedIndex")}>
      <p role="status">{`${formatCount(records ?? 0, page.language())} · ${label("imported")}`}</p>
    </MusicDialog1500>
  );
}
