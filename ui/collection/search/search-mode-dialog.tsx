import { useEffect, useRef } from "react";
import { countedWord } from "../../../texts/counted";
import { Modal } from "../../shell/base/dialog";
import { formatCount } from "../../shell/base/format-count";
import { useStore } from "../../shell/base/store";
import { useRoot } from "../../shell/root/context";

/** Asks whether a text is the beginning of a name or stands anywhere, where that finds different media. */
export function SearchModeDialog() {
  const { translateText, language, locale, search } = useRoot();
  const choice = useStore(search.state, (state) => state.searchModeChoice);
  const answers = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (choice) answers.current?.querySelector("button")?.focus();
  }, [choice]);
  if (!choice) return null;
  const option = (id: string, mode: "start" | "text", label: string, count: number) => (
    <button type="button" data-field-id1988={id} onClick={() => search.runSearch(mode)}>
      <span>
        <strong>{translateText(label)}</strong>
        <span className="quiet">
          {formatCount(count, locale())} {countedWord(language(), "results", count)}
        </span>
      </span>
    </button>
  );
  return (
    <Modal
      title={translateText("Wie soll gesucht werden?")}
      onClose={() => search.state.set({ searchModeChoice: undefined })}
    >
      <div ref={answers} className="search-modes">
        {option("3109", "start", "Suchbegriff am Anfang", choice.startCount)}
        {option("3110", "text", "Suchbegriff im Text", choice.textCount)}
      </div>
    </Modal>
  );
}
