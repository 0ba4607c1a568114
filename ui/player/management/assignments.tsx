/** Gives several titles at once a language, or the media of the shelf that hold them. */
import { useState } from "react";
import { PageError } from "../screens/catalogue-status";
import { ChoiceList1500 } from "../screens/choice-list";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { languageLabel } from "../screens/labels";
import { MusicDialog1500 } from "../screens/music-dialog";
import { CollectionLinkPicker1500 } from "./link-picker";
import { assignLanguages, linkTitles } from "./metadata";

/** What can be done with the selected titles in the management. */
export function AssignmentButtons() {
  const page = useMusicPage();
  const { text } = useLabels();
  const selection = usePageState((state) => state.selection);
  const isBlocked = useIsBlocked();
  return (
    <>
      <button
        type="button"
        data-field-id1988={3584}
        disabled={isBlocked}
        onClick={() => page.openDialog({ languages: true })}
      >
        {text("assignLanguage")}
      </button>
      <button
        type="button"
        data-field-id1988={3585}
        disabled={isBlocked}
        onClick={() => page.openDialog({ links: [...selection] })}
      >
        {text("linkMedia")}
      </button>
    </>
  );
}

interface SaveButtonsProps {
  ids: readonly [cancel: number, save: number];
  canSave: boolean;
  onCancel(): void;
  onSave(): void;
}

export function SaveButtons({ canSave, ids, onCancel, onSave }: SaveButtonsProps) {
  const { text } = useLabels();
  const isBusy = usePageState((state) => state.busy);
  return (
    <>
      <PageError />
      <div className="dialog-actions">
        <button type="button" data-field-id1988={ids[0]} disabled={isBusy} onClick={onCancel}>
          {text("cancel")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988={ids[1]}
          disabled={isBusy || !canSave}
          onClick={onSave}
        >
          {text("save")}
        </button>
      </div>
    </>
  );
}

export function LinksDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const collection = page.collection();
  const titles = usePageState((state) => state.dialogs.links) ?? [];
  const isBusy = usePageState((state) => state.busy);
  const [chosen, setChosen] = useState<readonly string[]>(() => {
    const { contextMedium } = page.state.get();
    return collection.some(({ id }) => id === contextMedium) && contextMedium ? [contextMedium] : [];
  });
  const close = () => page.closeDialog("links");
  return (
    <MusicDialog1500 wide title={text("linkMedia")} t={text} onClose={isBusy ? undefined : close}>
      <p>{text("recordsCount", { count: titles.length })}</p>
      <p className="quiet">{text("candidateNote")}</p>
      <CollectionLinkPicker1500 collection={collection} value={chosen} t={text} onChange={setChosen} />
      <SaveButtons
        ids={[3653, 3654]}
        canSave={chosen.length > 0}
        onCancel={close}
        onSave={() => void linkTitles(page, titles, chosen)}
      />
    </MusicDialog1500>
  );
}

export function LanguagesDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const languages = usePageState((state) => state.languages);
  const count = usePageState((state) => state.selection.size);
  const isBusy = usePageState((state) => state.busy);
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const close = () => page.closeDialog("languages");
  return (
    <MusicDialog1500 title={text("assignLanguage")} t={text} onClose={isBusy ? undefined : close}>
      <p>{text("selectedCount", { count })}</p>
      <ChoiceList1500
        title={text("languages")}
        options={["unknown", ...languages.filter((tag) => tag !== "unknown")].map((tag) => ({
          id: tag,
          label: languageLabel(tag, text),
        }))}
        value={chosen}
        onChange={(tags) => setChosen(tags ?? languages)}
      />
      <p className="quiet">{text("languageAssignmentHelp")}</p>
      <SaveButtons
        ids={[3665, 3666]}
        canSave={chosen.length > 0 && count > 0}
        onCancel={close}
        onSave={() => void assignLanguages(page, chosen)}
      />
    </MusicDialog1500>
  );
}
