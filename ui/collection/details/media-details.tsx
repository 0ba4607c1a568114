import { shelfLabel } from "../../../records/location";
import { bookTexts, contentsStates, volumeTypes } from "../../../records/media-labels";
import type { MediaRecord } from "../../../records/record";
import { useRoot } from "../../shell/root/context";
import { type Fact, Facts } from "./facts";

/** What only books and video cassettes tell about themselves. */
export function MediaDetails1200({ record }: { record: MediaRecord }) {
  const { translateText } = useRoot();
  const facts = record.kind === "Buch" ? bookFacts(record, translateText) : videoFacts(record, translateText);
  return <Facts number={3251} facts={facts} germanKeys />;
}

function bookFacts(record: MediaRecord, tr: (german: string) => string): Fact[] {
  const { book = {} } = record;
  return [
    ["Eigene lfd. Nummer", record.position],
    [shelfLabel(record), record.shelf],
    ["Reihe", record.series],
    ["Edition / Ausgabe", book.edition],
    ["Originale Band-/Heftnummer", book.volume_label],
    ["Bandart", book.volume_type && tr(volumeTypes[book.volume_type])],
    ...bookTexts.map(([name, label]) => [label, book[name]] as const),
  ];
}

function videoFacts({ video = {} }: MediaRecord, tr: (german: string) => string): Fact[] {
  const { contents_state: state } = video;
  return [
    ["Bandtyp / Laufzeit", video.tape_type],
    ["Laufzeit in Minuten", video.duration_minutes],
    ["Videoformat / Aufnahmemodus", video.recording_mode],
    ["Herkunft / Sammlung", video.origin],
    // That everything is listed shows by itself.
    ["Erfassungsstand", state && state !== "detailed" ? tr(contentsStates[state]) : ""],
  ];
}
