/** Everything that is known about one medium, its place first. */
import { Link, Music, Pencil, Play, Trash2 } from "lucide-react";
import { useEffect } from "react";
import { AlbumBooklet1210 } from "../../../catalogue/booklet/album-booklet";
import { displayTitle, recordArtist } from "../../../records/display";
import { isExtendedKind } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { countedWord } from "../../../texts/counted";
import { albumPlaybackTexts1600 } from "../../../texts/music/album-playback";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { Modal } from "../../shell/base/dialog";
import { useRoot, useRootState } from "../../shell/root/context";
import { ErrorNotice } from "../../shell/root/error-notice";
import { CassetteContents } from "./cassette-contents";
import { DetailsHead } from "./details-head";
import { DiscogsDetails } from "./discogs-details";
import { MediaDetails1200 } from "./media-details";
import { MediaFacts } from "./media-facts";
import { findSoughtTracks } from "./sought-tracks";
import { TrackList } from "./track-list";
import { BackCover } from "./unfolding";
import "./details.css";

/**
 * Shows the medium that the state names in details, and nothing while there is none, so closing
 * means no more than clearing that field. The medium is looked up among the items by its id,
 * because the object in details may be older: opened with shelf B 3 and saved with C, it shows C.
 * One that is not among the items is shown as it was handed over.
 */
export function DetailsDialog() {
  const { translateText, state } = useRoot();
  // What was saved meanwhile shows at once.
  const record = useRootState(
    ({ details, items }) => details && (items.find(({ id }) => id === details.id) ?? details),
  );
  if (!record) return null;
  // The key makes React build the dialog anew for another medium, so that no state from inside it
  // is carried over.
  return (
    <Modal
      key={record.id}
      title={translateText("Mediendetails")}
      wide
      onClose={() => state.set({ details: undefined })}
    >
      <Details record={record} />
    </Modal>
  );
}

function Details({ record }: { record: MediaRecord }) {
  // The effect below starts nothing. It hands stopVoiceOutput to React as the clean-up, which runs
  // when the dialog goes away or is built anew for another medium. React calls it without its
  // object, so it has to work without "this".
  const { voice } = useRoot();
  // While a confirmation lies on top, an error such as a failed deletion is told there. Without
  // this check the same message would show twice.
  const confirming = useRootState(({ confirmation }) => confirmation !== undefined);
  // However the dialog closes, it says nothing more.
  useEffect(() => voice.stopVoiceOutput, [voice]);
  return (
    <>
      {!confirming && <ErrorNotice />}
      <DetailsHead record={record} />
      <div className="details-body">
        <Contents record={record} />
        <div className="stack">
          <MediaFacts record={record} />
          {isExtendedKind(record) && <MediaDetails1200 record={record} />}
          <AlbumBooklet1210 album={record} />
          <BackCover
            kind={record.kind}
            address={record.cover_back}
            number={isExtendedKind(record) ? 3250 : 3119}
          />
          <DiscogsDetails record={record} />
        </div>
      </div>
      <Actions record={record} />
    </>
  );
}

/**
 * A book has no contents to list, a video cassette has its own list, and all other kinds share the
 * list of tracks.
 */
function Contents({ record }: { record: MediaRecord }) {
  const { language, state, search } = useRoot();
  if (record.kind === "Buch") return null;
  // The search and the preferences are taken as they are at the time of drawing. The result is a
  // set of track objects, which finds only the same objects again, so the lists have to get the
  // tracks of this very record and no copies.
  const sought = findSoughtTracks(record, search.state.get().criteria, state.get().preferences);
  if (record.kind === "VC") return <CassetteContents record={record} sought={sought} />;
  return (
    <section>
      <h3>
        {record.tracks.length} {countedWord(language(), "tracks", record.tracks.length)}
      </h3>
      <TrackList record={record} sought={sought} />
    </section>
  );
}

/**
 * One button stands out as the main one: playing if the medium has music and at least one track,
 * and editing otherwise. That is why mayPlay is worked out here and handed down to MusicActions.
 */
function Actions({ record }: { record: MediaRecord }) {
  const { translateText, state, editor } = useRoot();
  // This holds back the deletion but leaves editing open. The delete button itself removes
  // nothing: it only asks for the first stage of a confirmation, which carries the medium along.
  const busy = useRootState((root) => root.busy);
  const hasMusic = !isExtendedKind(record);
  // Its songs are looked for by their titles.
  const mayPlay = hasMusic && record.tracks.length > 0;
  return (
    <div className="dialog-actions details-actions">
      <button
        type="button"
        className="danger flat"
        data-field-id1988="3124"
        disabled={busy}
        onClick={() => state.set({ confirmation: { stage: 1, type: "one", album: record } })}
      >
        <Trash2 aria-hidden />
        {translateText("Eintrag löschen")}
      </button>
      <button
        type="button"
        className={mayPlay ? undefined : "primary"}
        data-field-id1988="3116"
        onClick={() => editor.openEditor(record)}
      >
        <Pencil aria-hidden />
        {translateText("Bearbeiten")}
      </button>
      {hasMusic && <MusicActions record={record} mayPlay={mayPlay} />}
    </div>
  );
}

/** The ways to the digital music of a medium. */
function MusicActions({ mayPlay, record }: { mayPlay: boolean; record: MediaRecord }) {
  // The two buttons for music and for playing leave their request in the state first and change
  // the page afterwards, so that it is already there when the new page is drawn. They differ in
  // what they send: one a text to search for, the other the wish to play the album.
  const { translateText, language, navigateTo, state, releases } = useRoot();
  // Unlike the deletion, these two also wait while a panel is busy.
  const busy = useRootState((root) => root.busy || root.panelBusy);
  // The time sets one press apart from the next, so that a second request for the same album does
  // not equal the first.
  const nonce = () => Date.now();
  return (
    <>
      <button
        type="button"
        className="flat"
        data-field-id1988="3117"
        onClick={() => releases.chooseRecordForAssignment(record)}
      >
        <Link aria-hidden />
        {translateText("Discogs zuordnen")}
      </button>
      <button
        type="button"
        data-field-id1988="3115"
        disabled={busy}
        onClick={() => {
          const query = `${recordArtist(record)} ${displayTitle(record)}`;
          state.set({ musicRequest: { albumId: record.id, nonce: nonce(), query } });
          navigateTo("music");
        }}
      >
        <Music aria-hidden />
        {translateKey(language(), "musicManagement")}
      </button>
      <button
        type="button"
        className={mayPlay ? "primary" : undefined}
        data-field-id1988="3114"
        disabled={busy}
        onClick={() => {
          // The page has to be read before navigateTo changes it. It travels with the request as
          // the place the person came from, for instance "collection".
          const { page: from } = state.get();
          state.set({ musicRequest: { albumId: record.id, nonce: nonce(), albumPlayback: true, from } });
          navigateTo("player");
        }}
      >
        <Play aria-hidden />
        {keyedText(albumPlaybackTexts1600, language(), "albumPlayback")}
      </button>
    </>
  );
}
