/*
 * Checks that a favourite stays with its song when the file is replaced by one with other tags,
 * another name, or both. The tests put generated sounds into a temporary library, scan it, mark
 * records as favourites in memory and then rewrite files behind the library's back. The changes
 * are taken in either by an ordinary scan or by a preview that is confirmed afterwards. What comes
 * out is compared as a sorted list of paths with stars, so a test needs no record ids.
 */
import { readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { makeSound, makeSounds, retagSounds } from "../../audio/testing/sounds";
import { testFolder } from "../../host/files/testing/test-folder";
import type { Library } from "../library";
import { put, scan, startLibrary } from "./testing/test-library";

/** Every format, and files that their readers can't wholly understand but browsers play. */
function makeAll(): Record<string, Buffer> {
  // Options for the encoder: the m4a that gets them is written in fragments behind an empty moov
  // box.
  const fragments = ["-movflags", "frag_keyframe+empty_moov", "-frag_duration", "500000"];
  // Each sound has a length of its own, so no two of them can be taken for the same recording.
  const sounds = makeSounds(
    ["a.mp3", 2],
    ["b.wav", 2.1],
    ["c.flac", 2.2],
    ["d.m4a", 2.3],
    ["e.m4a", 2.4, "-c:a", "alac"],
    ["f.ogg", 2.5, "-c:a", "libvorbis"],
    ["g.opus", 2.6],
    ["h.aac", 2.7],
    ["i.aiff", 2.8],
    ["j.mp3", 2.9],
    ["k.aac", 3],
    ["l.m4a", 3.1, ...fragments],
    ["m.opus", 3.2],
    ["n.flac", 3.3],
  );
  // The files j, k and m lose their last byte and so end too early. The file n gets an empty ID3
  // header of ten bytes in front, so the FLAC data doesn't begin at the first byte.
  const damage = (name: string, sound: Buffer) => {
    if (/^[jkm]/.test(name)) return sound.subarray(0, -1);
    return name === "n.flac" ? Buffer.concat([Buffer.from("ID3\x04\0\0\0\0\0\0"), sound]) : sound;
  };
  return Object.fromEntries(Object.entries(sounds).map(([name, sound]) => [name, damage(name, sound)]));
}

/** Writes files anew with another title, under other names if there are any. */
function retag(folder: string, newNames: Readonly<Record<string, string>>): void {
  // An entry whose new name is the old name of another one has to come after that one. With 02 to
  // 01 and 03 to 02, the old 02 is gone before 03 takes its name; the other way round, the new 02
  // would be deleted.
  const music = join(folder, "Musik");
  const before = Object.keys(newNames).map((name) => [name, readFileSync(join(music, name))] as const);
  // The new names become part of the title, so rounds with different names also write different
  // tags.
  const retagged = retagSounds(Object.fromEntries(before), `Neuer Titel, ${Object.values(newNames)}`);
  for (const [name, sound] of before) {
    // A sound that wasn't retagged falls back to the old bytes and fails the next line, instead of
    // letting the test pass without a change.
    const after = retagged[name] ?? sound;
    expect(after).not.toEqual(sound);
    // What is there already keeps its place on the disk, so the new file is another one.
    put(folder, "neu", after);
    rmSync(join(music, name));
    renameSync(join(music, "neu"), join(music, newNames[name] ?? name));
  }
}

/** The files that are there, with a star behind those that are favourites. */
function ratedFiles({ catalogue, sources }: Library): string[] {
  // The catalogue can remember places whose file is gone; this filter leaves them out of the list.
  const isAvailable = sources.sourceAvailability();
  const records = [...catalogue.records.values()];
  return records
    .flatMap(({ favourite, locations }) =>
      locations.filter(isAvailable).map(({ relativePath }) => `${relativePath}${favourite ? " *" : ""}`),
    )
    .sort();
}

test("files of every format are listed and keep their ratings under new tags, also with new names", async () => {
  const folder = testFolder();
  const sounds = makeAll();
  const names = Object.keys(sounds);
  for (const [name, sound] of Object.entries(sounds)) put(folder, name, sound);
  const library = await startLibrary(folder);
  expect(await scan(library)).toMatchObject({ errors: 0 });
  expect(ratedFiles(library)).toEqual(names);
  // The mark is set in memory without saving, which is enough because the same library does all
  // later scans.
  for (const record of library.catalogue.records.values()) record.favourite = true;

  // The three rounds change the tags alone, then tags and names before a scan, then both before a
  // preview.
  const rename = (from: string, to: string) =>
    retag(folder, Object.fromEntries(names.map((name) => [from + name, to + name])));
  rename("", "");
  await scan(library);
  expect(ratedFiles(library)).toEqual(names.map((name) => `${name} *`));

  rename("", "neu-");
  await scan(library);
  expect(ratedFiles(library)).toEqual(names.map((name) => `neu-${name} *`));

  rename("neu-", "noch ");
  const { scanId } = await library.review.startPreview100();
  // The start returns while the search still runs, so its job has to end before anything can be
  // confirmed.
  await library.job?.ended;
  await library.review.actions.confirmScanFindings({ scanId, all: true });
  expect(ratedFiles(library)).toEqual(names.map((name) => `noch ${name} *`));
});

/** A library with files that hold one sound each, of which the last one is a favourite. */
async function startRated(sounds: Readonly<Record<string, Buffer>>) {
  const folder = testFolder();
  for (const [name, sound] of Object.entries(sounds)) put(folder, name, sound);
  const library = await startLibrary(folder);
  await scan(library);
  // Keys keep the order in which they were written, so the caller picks the favourite by putting
  // it last.
  const last = Object.keys(sounds).at(-1);
  for (const record of library.catalogue.records.values()) {
    record.favourite = record.locations.some(({ relativePath }) => relativePath === last);
  }
  // Search and confirmation are separate steps, so that a test can change files between them.
  const look = async () => {
    const { scanId } = await library.review.startPreview100();
    await library.job?.ended;
    return () => library.review.actions.confirmScanFindings({ scanId, all: true });
  };
  return { folder, library, look, remove: (name: string) => rmSync(join(folder, "Musik", name)) };
}

/**
 * Sounds of equal length differ in nothing but their tags, and title and album get the same text.
 * That makes one song on two albums, while another length makes another song.
 */
const flac = (seconds: number, title: string) =>
  makeSound("a.flac", seconds, "-metadata", `title=${title}`, "-metadata", `album=${title}`);

test("an album that was numbered anew keeps its ratings when somebody looks for changes", async () => {
  const songs = { "01.flac": flac(2, "Eins"), "02.flac": flac(2.1, "Zwei"), "03.flac": flac(2.2, "Drei") };
  const { folder, library, look, remove } = await startRated(songs);
  remove("01.flac");
  // The star was on 03.flac, which is now 02.flac. Ratings that went by the path would lose it, as
  // the name 02.flac belonged to a song without a star.
  retag(folder, { "02.flac": "01.flac", "03.flac": "02.flac" });
  await (await look())();
  expect(ratedFiles(library)).toEqual(["01.flac", "02.flac *"]);
});

test("what was said of a song goes to its other file, on whatever album, when its own is gone", async () => {
  const songs = { "Album/a.flac": flac(2, "Album"), "Best of/a.flac": flac(2, "Best of") };
  const { library, look, remove } = await startRated(songs);
  // The two files hold the same sound, yet as long as both are there each has its own rating.
  expect(ratedFiles(library)).toEqual(["Album/a.flac", "Best of/a.flac *"]);
  remove("Best of/a.flac");
  await (await look())();
  expect(ratedFiles(library)).toEqual(["Album/a.flac *"]);
});

test("a missing song that comes back with new tags and name, while a search waits, keeps its ratings", async () => {
  const { folder, library, look, remove } = await startRated({
    "a.flac": flac(2, "A"),
    "b.flac": flac(2.1, "B"),
  });
  const song = readFileSync(join(folder, "Musik/b.flac"));
  remove("b.flac");
  const confirm = await look();
  // The search saw b.flac as missing. It has to be put back before it can be retagged, since the
  // tags are changed in the bytes read from the disk.
  put(folder, "b.flac", song);
  retag(folder, { "b.flac": "c.flac" });
  await confirm();
  await scan(library);
  expect(ratedFiles(library)).toEqual(["a.flac", "c.flac *"]);
});

test("ratings from before sounds were known again are safe after one scan, which reads nothing else", async () => {
  const folder = testFolder();
  const sounds = makeAll();
  for (const name of ["b.wav", "c.flac", "d.m4a"]) put(folder, name, sounds[name] ?? "");
  const library = await startLibrary(folder);
  await scan(library);
  // The rest pattern makes a copy of the record, so the favourite has to be set on the stored one,
  // while the locations are still the stored objects and can be changed directly.
  for (const { locations, ...record } of library.catalogue.records.values()) {
    for (const location of locations) delete location.soundHash;
    if (record.format === "flac")
      Object.assign(library.catalogue.records.get(record.id) ?? {}, { favourite: true });
  }
  // The spy lets the real reader work and just notes which paths it was given.
  const read = vi.spyOn(library.readers, "readSongs");
  await scan(library);
  await scan(library);
  // Over both scans one file is read, once: the favourite. The others lack their hash too, but
  // have no rating to lose.
  expect(read.mock.calls.flatMap(([, paths]) => paths)).toEqual(["c.flac"]);
  // The name stays and the tags change, so the star can hold on only by the sound that was read
  // before.
  retag(folder, { "c.flac": "c.flac" });
  await scan(library);
  expect(ratedFiles(library)).toEqual(["b.wav", "c.flac *", "d.m4a"]);
});
