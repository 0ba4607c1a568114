/** Names the genres of the library, adds some and hides others. */
import { Plus } from "lucide-react";
import { useState } from "react";
import type { MusicGenre1500 } from "../../../shared/music";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { Pager } from "../screens/pager";
import { SaveButtons } from "./assignments";
import { type EditedGenre, saveGenres } from "./metadata";

const PAGE_SIZE = 8;

export function GenresDialog() {
  const opened = usePageState((state) => state.dialogs.genres);
  return opened && <GenreEditor opened={opened} />;
}

function GenreEditor({ opened }: { opened: readonly MusicGenre1500[] }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const isBusy = usePageState((state) => state.busy);
  const [genres, setGenres] = useState<readonly EditedGenre[]>(opened);
  const [shown, setShown] = useState(0);
  const [newName, setNewName] = useState("");
  const pages = Math.max(1, Math.ceil(genres.length / PAGE_SIZE));
  const close = () => page.closeDialog("genres");

  function change(id: string, fields: Partial<EditedGenre>): void {
    setGenres(genres.map((genre) => (genre.id === id ? { ...genre, ...fields } : genre)));
  }

  function add(): void {
    const name = newName.trim();
    if (!name) return;
    setGenres([...genres, { id: `user-${crypto.randomUUID()}`, name, enabled: true }]);
    setShown(Math.floor(genres.length / PAGE_SIZE));
    setNewName("");
  }

  const enableAll = (enabled: boolean) => setGenres(genres.map((genre) => ({ ...genre, enabled })));

  return (
    <MusicDialog1500 title={text("manageGenres")} t={text} onClose={isBusy ? undefined : close}>
      <div className="row">
        <button type="button" data-field-id1988={3634} onClick={() => enableAll(true)}>
          {text("all")}
        </button>
        <button type="button" data-field-id1988={3635} onClick={() => enableAll(false)}>
          {text("none")}
        </button>
      </div>
      <ul className="genre-editor">
        {genres.slice(shown * PAGE_SIZE, (shown + 1) * PAGE_SIZE).map(({ enabled, id, name }) => (
          <li key={id} className="row" data-field-key1988={id}>
            <input
              type="checkbox"
              data-field-id1988={3637}
              aria-label={`${text("enabled")} · ${name}`}
              checked={enabled}
              onChange={({ target }) => change(id, { enabled: target.checked })}
            />
            <input
              data-field-id1988={3639}
              aria-label={text("genreName")}
              aria-invalid={!name.trim()}
              value={name}
              onChange={({ target }) => change(id, { name: target.value })}
            />
          </li>
        ))}
      </ul>
      <div className="row pager">
        <Pager page={shown} pages={pages} onPage={setShown} t={text} ids={[3640, 3641]} />
      </div>
      <form
        className="row new-genre"
        onSubmit={(event) => {
          event.preventDefault();
          add();
        }}
      >
        <input
          data-field-id1988={3643}
          aria-label={text("genreName")}
          placeholder={text("genreName")}
          value={newName}
          onChange={({ target }) => setNewName(target.value)}
        />
        <button type="submit" data-field-id1988={3644} disabled={!newName.trim()}>
          <Plus aria-hidden />
          {text("addGenre")}
        </button>
      </form>
      <SaveButtons
        ids={[3645, 3646]}
        canSave={genres.every(({ name }) => name.trim())}
        onCancel={close}
        onSave={() => void saveGenres(page, opened, genres)}
      />
    </MusicDialog1500>
  );
}
