/** How lists, dialogs and announcements put a medium into words, in the interface language. */
import { discNumberOfTrack } from "../../../records/display";
import type { MediaKind } from "../../../records/kinds";
import { locationNumber, shelfLabel } from "../../../records/location";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { isSuspectedBox, packagingInfo } from "../../../records/statistics";
import { smallCoverAddress } from "../../../shared/discogs";
import { countedWord } from "../../../texts/counted";
import { loadableAddress } from "../base/address";
import type { Root } from "./types";

export interface RecordTexts {
  numberLabelFor(record: MediaRecord): string;
  countLabelFor(record: MediaRecord): string;
  /** The word behind the number of single media. */
  pluralKindLabel(record: MediaRecord): string;
  /** Whether the user wants to see counter readings for media of this kind. */
  showsCounters(record: MediaRecord): boolean;
  /** Empty for anything but a tape with a known speed. */
  tapeSpeedText(record: MediaRecord): string;
  /** What the package is and how many single media it holds. */
  mediaCountLabel(record: MediaRecord): string;
  /** Where a medium stands, in one phrase. */
  locationPhrase(record: MediaRecord): string;
  /** The disc on which a track lies; empty when its position names none. */
  discLabelOf(record: MediaRecord, track: MediaTrack): string;
  /** What an image element loads for a cover. A small one is for the rows of lists. */
  coverAddress(url: string, isSmall?: boolean): string;
  /** Covers from the internet show only if the user allows it, or has them on this computer. */
  showsCover(url: string): boolean;
}

interface KindLabels {
  number: string;
  count: string;
}

const kindLabels: Readonly<Record<MediaKind, KindLabels>> = {
  CD: { number: "Nummer", count: "Anzahl CDs" },
  Schallplatte: { number: "Platten-Nummer", count: "Anzahl Platten" },
  VC: { number: "Videokassetten-Nr.", count: "Anzahl Videokassetten" },
  MC: { number: "Kassetten-Nr.", count: "Anzahl Kassetten" },
  TB: { number: "Tonband-Nr.", count: "Anzahl Tonbänder" },
  MD: { number: "MD-Nr.", count: "Anzahl MiniDiscs" },
  Buch: { number: "Originale Band-/Heftnummer", count: "Anzahl Bände" },
};

const singles = { VC: "Videokassette", Buch: "Band" } as const;
const discLabels: Partial<Record<MediaKind, string>> = { Schallplatte: "Platte", CD: "CD" };

export function createRecordTexts(
  root: Pick<Root, "state" | "translateText" | "language" | "locale">,
): RecordTexts {
  const { translateText } = root;

  function numberLabelFor({ kind }: MediaRecord): string {
    return translateText(kindLabels[kind].number);
  }

  /** Languages have several plurals, so the word depends on how many there are. */
  function pluralKindLabel(record: MediaRecord): string {
    return countedWord(root.language(), record.kind, packagingInfo(record).count ?? 0);
  }

  function mediaCountLabel(record: MediaRecord): string {
    const { kind, video } = record;
    const { count, kindLabel } = packagingInfo(record);
    const counted = count === null ? "" : `${count} ${pluralKindLabel(record)}`;
    if (kind === "VC" || kind === "Buch") {
      return joinPhrases([counted || translateText(singles[kind]), kind === "VC" && video?.tape_type]);
    }
    const isBox = kindLabel === "Box";
    const packaging = !isBox && isSuspectedBox(record) ? "Box – bitte prüfen" : undefined;
    const unknown = !isBox && count === null ? "Medienanzahl unbekannt" : undefined;
    return joinPhrases([
      translateText(packaging ?? unknown ?? kindLabel),
      count !== null && count > 1 && counted,
    ]);
  }

  return {
    numberLabelFor,
    countLabelFor: ({ kind }) => translateText(kindLabels[kind].count),
    pluralKindLabel,
    showsCounters({ kind }) {
      const { counterMC, counterTB } = root.state.get().preferences;
      return kind === "VC" || (kind === "MC" && counterMC) || (kind === "TB" && counterTB);
    },
    tapeSpeedText({ kind, tape_speed: speed }) {
      if (kind !== "TB" || !speed) return "";
      return `${speed.toLocaleString(root.locale(), { maximumFractionDigits: 2 })} cm/s`;
    },
    mediaCountLabel,
    locationPhrase(record) {
      const shelf = `${translateText(shelfLabel(record))} ${record.shelf.trim() || "—"}`;
      return `${shelf} · ${numberLabelFor(record)} ${locationNumber(record).trim() || "—"}`;
    },
    discLabelOf(record, track) {
      const number = discNumberOfTrack(record, track);
      if (number === "") return "";
      const label = `${translateText(discLabels[record.kind] ?? "Medium")} ${number}`;
      const count = packagingInfo(record).count ?? 0;
      return Number(number) <= count ? `${label} ${translateText("von")} ${count}` : label;
    },
    coverAddress(url, isSmall = false) {
      const local = root.state.get().coverMap[url];
      return loadableAddress(local && isSmall ? smallCoverAddress(local) : (local ?? url));
    },
    showsCover(url) {
      const { preferences, coverMap } = root.state.get();
      return Object.hasOwn(coverMap, url) || (preferences.covers && mayShowPicture(url));
    },
  };
}

/** The page's own policy shows no picture that comes unprotected. */
function mayShowPicture(address: string): boolean {
  return address !== "" && !/^http:/i.test(address);
}

function joinPhrases(phrases: readonly (string | false | undefined)[]): string {
  return phrases.filter(Boolean).join(" · ");
}
