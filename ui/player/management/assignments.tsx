/** Gives several titles at once genres, languages, or the media of the shelf that hold them. */
import { Disc3, Languages, ListChecks, type LucideIcon, Tags } from "lucide-react";
import { useState } from "react";
import { ChoiceList1500 } from "../screens/choice-list";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { genreOptions, languageLabel } from "../screens/labels";
import { MusicDialog1500 } from "../screens/music-dialog";
import { PageError } from "../screens/page-notices";
import { CollectionLinkPicker1500 } from "./link-picker";
import { assignGenres, assignLanguages, linkTitles, openGenres, selectAllResults } from "./metadata";

/** What can be done with the selected titles in the management; small windows show the signs alone. */
export function AssignmentButtons() {
  const page = useMusicPage();
  const { text } = useLabels();
  const selection = usePageState((state) => state.selection);
  const total = usePageState((state) => state.total);
  const hasMore = usePageState(
    ({ records }) => selection.size < total && records.every(({ id }) => selection.has(id)),
  );
  return (
    <>
      {hasMore && (
        <AssignmentButton
          Sign={ListChecks}
          label={text("selectAllResults", { count: total })}
          onClick={() => void selectAllResults(page)}
        />
      )}
      <AssignmentButton
        Sign={Tags}
        label={text("assignGenre")}
        onClick={() => page.openDialog({ titleGenres: true })}
      />
      <AssignmentButton
        Sign={Languages}
        id={3584}
        label={text("assignLanguage")}
        onClick={() => page.openDialog({ languages: true })}
      />
      <AssignmentButton
        Sign={Disc3}
        id={3585}
        label={text("linkMedia")}
        onClick={() => page.openDialog({ links: [...selection] })}
      />
    </>
  );
}

interface AssignmentButtonProps {
  Sign: LucideIcon;
  id?: number;
  label: string;
  onClick(): void;
}

function AssignmentButton({ id, label, onClick, Sign }: AssignmentButtonProps) {
  const isBlocked = useIsBlocked();
  return (
    <button
      type="button"
      className="flat"
      data-field-id1988={id}
      data-help1602={label}
      disabled={isBlocked}
      onClick={onClick}
    >
      <Sign aria-hidden />
      <span className="words">{label}</span>
    </button>
  );
}

interface SaveButtonsProps {
  ids?: readonly [cancel: number, save: number];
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
        <button type="button" data-field-id1988={ids?.[0]} disabled={isBusy} onClick={onCancel}>
          {text("cancel")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988={ids?.[1]}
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

export function TitleGenresDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const genres = usePageState((state) => state.genres);
  const count = usePageState((state) => state.selection.size);
  const isBusy = usePageState((state) => state.busy);
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [keepsOthers, setKeepsOthers] = useState(true);
  const close = () => page.closeDialog("titleGenres");
  return (
    <MusicDialog1500 title={text("assignGenre")} t={text} onClose={isBusy ? undefined : close}>
      <p>{text("selectedCount", { count })}</p>
      {genres.length > 0 ? (
        <ChoiceList1500
          title={text("genres")}
          options={genreOptions(genres, page.language())}
          value={chosen}
          onChange={(ids) => setChosen(ids ?? genres.filter(({ enabled }) => enabled).map(({ id }) => id))}
        />
      ) : (
        // Files without tags bring no genres. Those that are added there can be chosen here at once.
        <div>
          <button
            type="button"
            data-field-id1988={3992}
            disabled={isBusy}
            onClick={() => void openGenres(page)}
          >
            <Tags aria-hidden />
            {text("manageGenres")}
          </button>
        </div>
      )}
      <label className="choice" data-field-id1988="3909">
        <input
          type="checkbox"
          checked={keepsOthers}
          onChange={({ target }) => setKeepsOthers(target.checked)}
        />
        {text("keepGenres")}
      </label>
      <SaveButtons
        canSave={chosen.length > 0 && count > 0}
        onCancel={close}
        onSave={() => void assignGenres(page, chosen, keepsOthers)}
      />
    </MusicDialog1500>
  );
}
