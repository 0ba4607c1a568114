import { Music } from "lucide-react";
import type { CSSProperties } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { useRoot, useRootState } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import { coverOf } from "../page/covers";

type PicturedAlbum = Pick<MusicRecord1500, "album" | "albumIds" | "artist" | "artwork6800"> & {
  title?: string;
};

/** How far the theme's accent is turned for a name, in degrees: each album keeps its colour. */
function turnOf(name: string): number {
  let sum = 0;
  for (const letter of name) sum = (sum * 31 + (letter.codePointAt(0) ?? 0)) % 360;
  return sum;
}

interface AlbumCoverProps {
  record: PicturedAlbum | undefined;
  /** It stands in a row of a list. */
  isSmall?: boolean;
}

/** The picture of a recording's album; without one, or where none is wanted, its first letter in its colour. */
export function AlbumCover({ record, isSmall }: AlbumCoverProps) {
  const { texts } = useRoot();
  const media = useRootState((state) => state.items);
  const address = record ? coverOf(record, media) : "";
  const isWanted = useRootState(() => texts.showsCover(address));
  const name = record?.album || record?.artist || record?.title || "";
  const letter = /[\p{L}\p{N}]/u.exec(name)?.[0].toUpperCase();
  return (
    <span className="album-cover" aria-hidden style={{ "--turn": turnOf(name) } as CSSProperties}>
      {letter ?? <Music />}
      {isWanted && (
        <CoverImage
          cover={address}
          isSmall={isSmall}
          alt=""
          loading="lazy"
          decoding="async"
          referrerPolicy="no-referrer"
        />
      )}
    </span>
  );
}
