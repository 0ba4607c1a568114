import { expect, test } from "vitest";
import { createRecord } from "../../../records/record";
import type { AlbumResolution1600, AlbumSlot1600 } from "../../../shared/music";
import { playableAlbumRecordIds1600, sameArtistAlbums } from "./album-requests";

test("an album queue holds what is matched and not out of reach, in order", () => {
  const slot = (
    recordId: string,
    status: AlbumSlot1600["status"],
    availability: AlbumSlot1600["availability"],
  ) => ({ recordId, status, availability }) as AlbumSlot1600;
  const slots = [
    slot("b", "matched", "unchecked"),
    slot("x", "matched", "offline"),
    slot("y", "ambiguous", "available"),
    slot("a", "matched", "available"),
    slot("b", "matched", "available"),
  ];
  expect(playableAlbumRecordIds1600({ slots } as AlbumResolution1600)).toEqual(["b", "a", "b"]);
});

test("other editions come before other albums of the artist", () => {
  const medium = (
    id: string,
    title: string,
    artist = "Mira Tal",
    tracks = [{ title: "Eins", position: "1", duration: "" }],
  ) => ({
    ...createRecord(),
    id,
    title,
    artist,
    tracks,
  });
  const record = medium("1", "Sommer (weiß)", "mira tal ", []);
  const others = [
    medium("2", "Abend"),
    medium("3", "The Sommer"),
    medium("4", "Sommer", "Ein anderer"),
    medium("5", "Sommer", "Mira Tal", []),
  ];
  expect(sameArtistAlbums(record, [record, ...others]).map(({ id }) => id)).toEqual(["3", "2"]);
});
