/*
 * Connects the cover panel with the record in the editor. The panel shows what the `record` prop
 * holds, but new covers and photo fields are applied to the editor state as it is when they
 * arrive. Metadata takes another way, to `releases.compareDraft`, and only for music.
 */
import { CoverPanel1200 } from "../../../catalogue/covers/cover-panel";
import { recordArtist } from "../../../records/display";
import { isExtendedKind } from "../../../records/kinds";
import type { CoverSource, MediaRecord } from "../../../records/record";
import { useRoot } from "../../shell/root/context";
import { mergePhotoFields, withCover } from "./photo-fields";

/** The cover section of the medium that is being edited. */
export function RecordCover({ record }: { record: MediaRecord }) {
  const { editor, releases, savePreference, state } = useRoot();
  const isMusic = !isExtendedKind(record);

  /** The record as it is by now: a search may have taken a while. */
  function change(changed: (current: MediaRecord) => MediaRecord): void {
    // Comparing the ids drops a late result if the editor has no record or another one by now;
    // otherwise the cover found for one medium would land on the next. Starting from `current`
    // instead of the prop keeps what was typed in the meantime.
    const current = editor.state.get().record;
    if (current?.id === record.id) editor.state.set({ record: changed(current) });
  }
  // An empty `cover` is passed on to the record as well, but leaves the preference for showing
  // covers alone.
  function setCover(cover: string, source?: CoverSource): void {
    change((current) => withCover(current, "cover", cover, source));
    // Whoever chooses a cover wants to see it.
    if (cover && !state.get().preferences.covers) savePreference("covers", true);
  }

  return (
    <CoverPanel1200
      value={record.cover}
      source={record.cover_source}
      backValue={record.cover_back}
      media={isMusic ? "music" : record.kind === "VC" ? "video" : "photo"}
      title={record.title}
      artist={recordArtist(record)}
      isbn={record.book?.isbn}
      discogsId={record.discogs_id}
      onChange={setCover}
      onBackChange={(cover, source) => change((current) => withCover(current, "cover_back", cover, source))}
      onMetadata={isMusic ? releases.compareDraft : undefined}
      onPhotoFields={(fields) => change((current) => mergePhotoFields(current, fields))}
    />
  );
}
