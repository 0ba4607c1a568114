import { ListPlus, Pencil, Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { PageError } from "../screens/page-notices";

export function PlaylistChooser() {
  const page = useMusicPage();
  const { text } = useLabels();
  const playlists = usePageState((state) => state.playlists);
  const chosen = usePageState((state) => state.playlist);
  const isBlocked = useIsBlocked();
  const playlist = playlists.find(({ id }) => id === chosen);
  // The list's place says so, and offers the first one.
  if (playlists.length === 0) return null;
  return (
    <div className="row playlist-chooser">
      <select
        data-field-id1988={3568}
        aria-label={text("choosePlaylist")}
        value={chosen}
        onChange={({ target }) => page.browse({ playlist: target.value })}
      >
        <option value="">{text("choosePlaylist")}</option>
        {playlists.map(({ id, name, recordIds }) => (
          <option key={id} value={id}>
            {name} ({recordIds.length})
          </option>
        ))}
      </select>
      <button
        type="button"
        data-field-id1988={3569}
        disabled={isBlocked}
        onClick={() => page.openDialog({ playlistName: {} })}
      >
        <ListPlus aria-hidden size={18} />
        {text("createPlaylist")}
      </button>
      {playlist && (
        <>
          <button
            type="button"
            data-field-id1988={3570}
            disabled={isBlocked}
            onClick={() =>
              page.openDialog({ playlistName: { playlistId: playlist.id, ids: playlist.recordIds } })
            }
          >
            <Pencil aria-hidden size={18} />
            {text("rename")}
          </button>
          <button
            type="button"
            className="danger"
            data-field-id1988={3571}
            disabled={isBlocked}
            onClick={() => page.openDialog({ playlistDeletion: playlist.id })}
          >
            <Trash2 aria-hidden size={18} />
            {text("deletePlaylist")}
          </button>
        </>
      )}
    </div>
  );
}

export function PlaylistNameDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const isBusy = usePageState((state) => state.busy);
  const edited = usePageState((state) => state.dialogs.playlistName);
  const known = usePageState((state) => state.playlists.find(({ id }) => id === edited?.playlistId)?.name);
  const [name, setName] = useState(known ?? "");
  const ids = edited?.ids ?? [];
  const close = () => page.closeDialog("playlistName");
  const field = useRef<HTMLInputElement>(null);
  // The name is why the dialog is open, which first takes the focus itself.
  useEffect(() => field.current?.focus(), []);
  return (
    <MusicDialog1500
      t={text}
      title={text(edited?.playlistId ? "rename" : "createPlaylist")}
      onClose={isBusy ? undefined : close}
    >
      <form
        className="stack"
        onSubmit={(event) => {
          event.preventDefault();
          if (name.trim()) void page.savePlaylist(name, ids, edited?.playlistId);
        }}
      >
        <label className="field" data-field-id1988={3647}>
          {text("playlistName")}
          <input
            ref={field}
            data-field-id1988={3648}
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
        </label>
        <p className="quiet">
          {text(edited?.ofQueue ? "queueCount" : "recordsCount", { count: ids.length })}
        </p>
        <PageError />
        <div className="dialog-actions">
          <button type="button" data-field-id1988={3649} disabled={isBusy} onClick={close}>
            {text("cancel")}
          </button>
          <button
            type="submit"
            className="primary"
            data-field-id1988={3650}
            disabled={isBusy || !name.trim()}
          >
            {text("save")}
          </button>
        </div>
      </form>
    </MusicDialog1500>
  );
}

export function PlaylistDeletionDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const isBusy = usePageState((state) => state.busy);
  const isBlocked = useIsBlocked();
  const id = usePageState((state) => state.dialogs.playlistDeletion) ?? "";
  const name = usePageState((state) => state.playlists.find((playlist) => playlist.id === id)?.name);
  const close = () => page.closeDialog("playlistDeletion");
  return (
    <MusicDialog1500 t={text} title={text("deletePlaylist")} onClose={isBusy ? undefined : close}>
      <p>
        <strong>{name}</strong>
      </p>
      <p>{text("deletePlaylistConfirm")}</p>
      <PageError />
      <div className="dialog-actions">
        <button type="button" data-field-id1988={3651} disabled={isBusy} onClick={close}>
          {text("cancel")}
        </button>
        <button
          type="button"
          className="danger"
          data-field-id1988={3652}
          disabled={isBlocked}
          onClick={() => void page.deletePlaylist(id)}
        >
          {text("deletePlaylist")}
        </button>
      </div>
    </MusicDialog1500>
  );
}
