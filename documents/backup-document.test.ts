import { expect, test } from "vitest";
import type { CatalogRow } from "../records/catalogue-kinds";
import { audioKinds, type MediaKind, mediaKinds } from "../records/kinds";
import { createRecord, type MediaRecord } from "../records/record";
import type { DiscogsRelease } from "../records/release";
import { normalizePreferences } from "../records/settings/preferences";
import {
  assembleBackup,
  type BackupContent,
  restrictBackupToKinds,
  validateBackup,
  validateDiscogsCatalog,
  validateReleaseDetails,
} from "./backup-document";

const row: CatalogRow = { Artist: "", Title: "", Format: "Box Set", release_id: 42, tracks: [] };
const track = { title: "Song", position: "1", duration: "" };

function release(id: number, name: string): DiscogsRelease {
  return { id, formats: [{ name }], tracklist: [] };
}

function album(kind: MediaKind): MediaRecord {
  return { ...createRecord(), id: kind, kind, artist: "Anna", shelf: "1", position: "1" };
}

const content: BackupContent = {
  items: [album("VC"), album("CD"), album("MC")],
  preferences: { lang: "en" },
  collectionRevision: 7,
  catalogEnabled: true,
  catalog: [
    { ...row, release_id: 1, Format: "CD" },
    { ...row, release_id: 2, Format: "VHS" },
  ],
  releaseDetails: { 1: release(1, "CD"), 2: release(2, "VHS") },
  exportedAt: "2026-01-31T09:05:07.000Z",
};
const full = assembleBackup(content);

test("A backup of everything holds the whole state, with its members in their order", () => {
  expect(JSON.stringify(full)).toBe(
    JSON.stringify({
      format: "Klangfach",
      schemaVersion: 2,
      edition: "DEMO",
      exportedAt: content.exportedAt,
      collectionRevision: 7,
      albums: content.items,
      preferences: normalizePreferences({ lang: "en" }),
      catalogEnabled: true,
      catalog: content.catalog,
      releaseDetails: content.releaseDetails,
      fullBackup: true,
      scopeKinds: mediaKinds,
    }),
  );
});

test("A partial backup holds its kinds and their part of the catalogue, but no preferences", () => {
  const { preferences: _, ...rest } = full;
  expect(assembleBackup(content, ["CD"])).toEqual({
    ...rest,
    schemaVersion: 3,
    albums: [album("CD")],
    catalog: [content.catalog[0]],
    releaseDetails: { 1: release(1, "CD") },
    fullBackup: false,
    scopeKinds: ["CD"],
  });
  expect(assembleBackup(content, audioKinds).fullBackup).toBe(false);
  expect(restrictBackupToKinds(full, audioKinds)).toMatchObject({ schemaVersion: 3, fullBackup: true });
  expect(() => assembleBackup(content, [])).toThrow("Bitte mindestens eine gültige Medienart auswählen.");
});

test("Every backup that is written can be read again", () => {
  const backups = [
    full,
    assembleBackup(content, ["MC", "CD"]),
    assembleBackup(content, audioKinds),
    restrictBackupToKinds(full, audioKinds),
    assembleBackup({ ...content, catalogEnabled: false }),
  ];
  for (const backup of backups) expect(validateBackup(JSON.parse(JSON.stringify(backup)))).toEqual(backup);
});

test("An early backup may lack most members; what is unknown stays", () => {
  const albums = [album("CD"), { ...album("CD"), id: "2" }];
  const early = { format: "Klangfach", schemaVersion: 1, albums, preferences: {}, extra: 1 };
  expect(validateBackup(early)).toEqual({
    ...early,
    albums: albums.map((item) => ({ ...item, location_conflict: true })),
    preferences: normalizePreferences({}),
  });
});

const partial = {
  schemaVersion: 3,
  fullBackup: false,
  scopeKinds: ["CD"],
  preferences: undefined,
  albums: [],
};

test.each<[message: string, changes: Record<string, unknown>[]]>([
  [
    "Ein Teilexport ist keine Vollsicherung",
    [{ format: "KlangfachSelection" }, { format: "", selection: true }],
  ],
  [
    "Ungültige Sicherungsdatei",
    [
      { format: "" },
      { catalogEnabled: null },
      { catalogEnabled: false, catalog: [] },
      { catalogEnabled: false, releaseDetails: {} },
      { exportedAt: 5 },
      { edition: null },
    ],
  ],
  ["Diese Sicherungsversion wird nicht unterstützt", [{ schemaVersion: 4 }, { schemaVersion: "2" }]],
  ["Der Sicherungsumfang fehlt.", [{ schemaVersion: 3, scopeKinds: undefined }]],
  [
    "Bitte mindestens eine gültige Medienart auswählen.",
    [{ scopeKinds: null }, { ...partial, scopeKinds: ["LP"] }],
  ],
  [
    "Ungültiger Sicherungsumfang",
    [
      { scopeKinds: mediaKinds.slice(1) },
      { ...partial, scopeKinds: ["MC", "CD"] },
      { ...partial, scopeKinds: mediaKinds },
      { ...partial, fullBackup: true },
    ],
  ],
  ["Eine Teilsicherung benötigt Sicherungsversion 3.", [{ fullBackup: false }]],
  ["Eine Teilsicherung darf keine globalen Einstellungen ersetzen.", [{ ...partial, preferences: {} }]],
  ["Ein Medium liegt außerhalb des Sicherungsumfangs.", [{ ...partial, albums: [album("VC")] }]],
  ["Ungültiger Datenbestand", [{ albums: undefined }]],
  ["Ungültige Einstellungen", [{ preferences: null }]],
  ["Ungültiger Discogs-Katalog", [{ catalog: null }]],
  ["Ungültige Discogs-Ausgabe", [{ releaseDetails: [] }]],
])("A backup is refused: %s", (message, changes) => {
  for (const change of changes) expect(() => validateBackup({ ...full, ...change })).toThrow(message);
});

test("What is no backup at all is refused", () => {
  for (const value of [null, [], "Klangfach", undefined]) {
    expect(() => validateBackup(value)).toThrow("Ungültige Sicherungsdatei");
  }
});

test("A catalogue is a list of rows with whole release numbers and valid tracks", () => {
  const valid = [{}, { release_id: "0042" }, { tracks: Array(20_000).fill(track), cover: "" }];
  expect(() => validateDiscogsCatalog(valid.map((change) => ({ ...row, ...change })))).not.toThrow();

  const faultyRows = [
    { release_id: 0 },
    { release_id: 1.5 },
    { release_id: "abc" },
    { release_id: "" },
    { release_id: [42] },
    { tracks: Array(20_001).fill(track) },
    { tracks: [{ title: "Song" }] },
    { Format: undefined },
    { "Catalog#": null },
  ].map((change) => [{ ...row, ...change }]);
  for (const catalog of [null, { length: 0 }, Array(100_001).fill(row), [null], ...faultyRows]) {
    expect(() => validateDiscogsCatalog(catalog)).toThrow("Ungültiger Discogs-Katalog");
  }
});

test("Releases are stored under their own numbers", () => {
  expect(() => validateReleaseDetails({ 42: release(42, "CD") })).not.toThrow();
  const faulty = [
    null,
    [],
    { "042": release(42, "CD") },
    { 43: release(42, "CD") },
    { 42: null },
    { 42: { ...release(42, "CD"), formats: [] } },
  ];
  for (const details of faulty) {
    expect(() => validateReleaseDetails(details)).toThrow("Ungültige Discogs-Ausgabe");
  }
});
