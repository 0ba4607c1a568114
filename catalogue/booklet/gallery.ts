/** The inner pictures that came with a release: pages of a booklet, inlays, inner sleeves. */
import { isDataImage } from "../../shared/data-image";
import { isPlainRecord, textOf } from "../../shared/json";

export interface GalleryImage {
  /** A data address. */
  image: string;
  title: string;
  /** Where the picture came from; empty unless it is a web address. */
  source_url: string;
  source_key: string;
}

const LONGEST_IMAGE = 1_500_000;

/** Leaves out what is no inner picture, and what comes a second time. */
export function readGallery1210(release: unknown): GalleryImage[] {
  const entries = isPlainRecord(release) && Array.isArray(release.kf_gallery) ? release.kf_gallery : [];
  const images = new Map<string, GalleryImage>();
  for (const entry of entries) {
    if (!isPlainRecord(entry) || entry.role !== "inner") continue;
    const { image, source_url } = entry;
    if (!isDataImage(image, ["jpeg", "png", "webp"], LONGEST_IMAGE) || images.has(image)) continue;
    const isWeb = /^https:\/\//i.test(textOf(source_url));
    images.set(image, {
      image,
      title: textOf(entry.title).trim(),
      source_url: isWeb ? textOf(source_url) : "",
      source_key: textOf(entry.source_key),
    });
  }
  return [...images.values()];
}
