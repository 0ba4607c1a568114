import { useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { useRoot, useRootState } from "../../shell/root/context";
import { coverOf } from "../page/covers";

/** The picture of a recording's album, where one is known and pictures are wanted. */
export function AlbumCover({ record }: { record: MusicRecord1500 }) {
  const { texts } = useRoot();
  const media = useRootState((state) => state.items);
  const address = coverOf(record, media);
  const isWanted = useRootState(() => texts.showsCover(address));
  const [failed, setFailed] = useState("");
  if (!isWanted || address === failed) return null;
  return (
    <img
      className="album-cover"
      src={texts.coverAddress(address)}
      alt=""
      loading="lazy"
      decoding="async"
      referrerPolicy="no-referrer"
      onError={() => setFailed(address)}
    />
  );
}
