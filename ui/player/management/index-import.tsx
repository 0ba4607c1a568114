/** Takes over a list of music files that was made elsewhere. */
import { FileInput } from "lucide-react";
import { useState } from "react";
import { indexImportTexts } from "../../texts/music/index-import";
import { keyedText } from "../../texts/read";
import type { MusicPage } from "../page/state";
import { requestMusic1500 } from "../request";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";

async function importIndex(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    const answer = await requestMusic1500("importIndex1990");
    if ("records" in answer) page.openDialog({ importedIndex: answer.records });
  });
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
      className="flat"
      data-field-code="5.2.91"
      disabled={isBlocked}
      aria-busy={isRunning}
      onClick={() => void start()}
    >
      <FileInput aria-hidden />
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
      <p role="status">{`${records} · ${label("imported")}`}</p>
    </MusicDialog1500>
  );
}
