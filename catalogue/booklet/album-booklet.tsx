import { useEffect, useState } from "react";
import type { MediaRecord } from "../../records/record";
import { isWholeNumber } from "../../shared/checks";
import { useRoot } from "../../ui/shell/root/context";
import { BookletViewer1210 } from "./booklet-viewer";
import { type GalleryImage, readGallery1210 } from "./gallery";

/** The booklet of a medium, where its release brought one. Without one, nothing shows. */
export function AlbumBooklet1210({ album }: { album: MediaRecord }) {
  const { releases } = useRoot();
  const { id, title, discogs_id: release } = album;
  const identity = `${id}:${release ?? ""}`;
  const [loaded, setLoaded] = useState<{ identity: string; images: GalleryImage[] }>();
  useEffect(() => {
    if (!isWholeNumber(release, 1)) return undefined;
    let isCurrent = true;
    const show = (images: GalleryImage[]) => isCurrent && setLoaded({ identity, images });
    releases.loadRelease(release).then(
      (found) => show(readGallery1210(found)),
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [releases, release, identity]);
  if (loaded?.identity !== identity || loaded.images.length === 0) return null;
  return <BookletViewer1210 key={identity} images={loaded.images} title={title} />;
}
