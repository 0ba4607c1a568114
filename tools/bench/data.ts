/** Made-up data in the sizes that the program must hold; the same at every run. */

const ADJECTIVES = [
  "Blaue",
  "Ferne",
  "Leise",
  "Rote",
  "Stille",
  "Wilde",
  "Graue",
  "Helle",
  "Kühle",
  "Späte",
  "Zarte",
];
const NOUNS = [
  "Gassen",
  "Inseln",
  "Lichter",
  "Nächte",
  "Straßen",
  "Träume",
  "Wellen",
  "Wolken",
  "Räder",
  "Ufer",
];
const GENRES = ["rock", "jazz", "classical", "folk", "unknown"];
const TRACKS_OF_ALBUM = 12;

function name(number: number): string {
  const adjective = ADJECTIVES[number % ADJECTIVES.length];
  const noun = NOUNS[Math.floor(number / ADJECTIVES.length) % NOUNS.length];
  return `${adjective} ${noun} ${number}`;
}

/** The tags of a made-up song, and so the names of its folders and file. */
export function songNames(song: number, album: number, artist: number) {
  return {
    title: name(song),
    artist: `Die ${name(artist)}`,
    album: name(album),
    genre: GENRES[album % GENRES.length] ?? "",
  };
}

function digits(number: number, length: number): string {
  return number.toString(16).padStart(length, "0");
}

function musicRecord(number: number) {
  const album = Math.floor(number / TRACKS_OF_ALBUM);
  const track = (number % TRACKS_OF_ALBUM) + 1;
  const tags = {
    title: name(number),
    artist: `Die ${name(album % 4000)}`,
    album: name(album + 7),
    year: 1960 + (album % 65),
    genres: [GENRES[album % GENRES.length]],
    languages: ["de"],
  };
  const audio = { format: "flac", codec: "flac", durationSec: 150 + (number % 200), bitrate: 900_000 };
  return {
    ...tags,
    ...audio,
    id: `m1500-${digits(number, 24)}`,
    trackNumber: track,
    discNumber: 1,
    originalGenres: tags.genres,
    originalLanguages: tags.languages,
    albumIds: [],
    identityKind: "path",
    favourite: number % 50 === 0,
    topFavourite110: false,
    disliked: false,
    locations: [
      {
        ...audio,
        id: `m1500-${digits(number + 0x1000000, 24)}`,
        rootId: "primary",
        role: "primary",
        relativePath: `${tags.artist}/${tags.album}/${String(track).padStart(2, "0")} ${tags.title}.flac`,
        bitrateMode: "vbr",
        size: 25_000_000 + number,
        mtimeMs: (1_600_000_000 + number) * 1000,
        sha256: digits(number, 64),
        audioHash: digits(number + 0x2000000, 64),
        soundHash: digits(number + 0x3000000, 64),
        sampleRate: 44_100,
        bitDepth: 16,
        channels: 2,
        available: true,
        scanned: true,
        errors: [],
        metadata: tags,
      },
    ],
  };
}

/** The text of `music-library-1500.json` with so many tracks, in the lines in which the library writes it. */
export function makeMusicCatalogue(tracks: number): string {
  const records = Array.from({ length: tracks }, (_, number) => `\n${JSON.stringify(musicRecord(number))}`);
  const document = JSON.stringify({
    schema: 1500,
    ratingRevision: 0,
    routesDigest1970: "",
    indexDigest6800: "",
    importDigest6800: "",
    albumChoices: [],
    albumSources: [],
    records: [],
    genres: GENRES.map((id) => ({ id, name: id, enabled: true, tagAliases: [] })),
    playlists: [],
    languageRules: [],
    aliases: {},
    seeded: 0,
    updatedAt: "2026-01-01T00:00:00.000Z",
  });
  return document.replace('"records":[', `$&${records.join(",")}`);
}
