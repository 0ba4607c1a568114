import { join } from "node:path";
import { expect, test } from "vitest";
import { makeSound } from "../../audio/testing/sounds";
import { accountStrings } from "../../desktop/testing/account-strings";
import { testFolder } from "../../host/files/testing/test-folder";
import { errorCode } from "../../shared/errors";
import type { MusicAction, MusicAnswer, MusicArguments, TrackFileInspection3100 } from "../../shared/music";
import { waitFor } from "../../shared/testing/wait";
import { createMusicLibrary1500 } from "../create-library";
import { createOwnerOneDrive1990 } from "./owner-onedrive";
import { startShareServer } from "./testing/share-server";

test("a shared title plays and stays listed through an outage, until it is moved to the recycle bin", async () => {
  await using server = await startShareServer();
  const tags = ["-metadata", "title=Wellen", "-metadata", "artist=Mira Tal"];
  const song = makeSound("a.mp3", 2, "-b:a", "128k", ...tags);
  for (const name of ["a.mp3", "b.mp3"]) server.files.set(name, { bytes: song });
  const folder = testFolder();
  const options = { dataPath: join(folder, "Daten"), userDataPath: join(folder, "Daten/Einstellungen") };
  const { fetcher, link } = server;
  const safeStorage = accountStrings("Mira");
  const ownedCloud1990 = createOwnerOneDrive1990({ ...options, safeStorage, fetcher });
  const library = createMusicLibrary1500({ ...options, ownedCloud1990 });
  const ask = <Action extends MusicAction>(action: Action, fields: MusicArguments<Action>) =>
    library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  const titles = async () => (await ask("query", {})).records.map(({ title }) => title);

  const { settings, verified } = await ask("privateSourceSave2001", { link });
  expect({ verified, shared: settings.sourceEnabled3000.share1990 }).toEqual({
    verified: true,
    shared: true,
  });
  await waitFor(async () => expect(await titles()).toEqual(["a", "b"]));
  const [first, second] = (await ask("query", {})).records;
  if (!first || !second) throw new Error("Two titles were shared");

  server.faults.push(...[429, 503, 500].map((answer) => ({ part: "download", answer })));
  expect(await ask("playback", { id: first.id }).catch(errorCode)).toBe("onedrive_unavailable");
  expect(await titles()).toEqual(["a", "b"]);
  const { url } = await ask("playback", { id: first.id, retry1970: true } as MusicArguments<"playback">);
  const audio = await library.handleAudio(new Request(url));
  expect(Buffer.from((await audio?.arrayBuffer()) ?? new ArrayBuffer(0))).toEqual(song);
  expect(await titles()).toEqual(["b", "Wellen"]);

  const file = { id: second.id, locationId: second.locations[0]?.id ?? "" };
  const seen = (await ask("trackFile3100", { operation: "inspect", ...file })) as TrackFileInspection3100;
  expect(seen).toMatchObject({ bitrate: 128_000, canTrash: true });
  const { fileId, tag } = seen;
  const trash = { operation: "trash", ...file, fileId, tag, confirmed: true } as const;
  // On a busy machine the first scan of its own has begun by now, which refuses it until it has ended.
  await expect.poll(() => ask("trackFile3100", trash)).toEqual({ trashed: true });
  expect([...server.files.keys()]).toEqual(["a.mp3"]);
  expect(await titles()).toEqual(["Wellen"]);
  expect(JSON.stringify(await ask("export", {}))).not.toContain(link);
  await library.close();
});
