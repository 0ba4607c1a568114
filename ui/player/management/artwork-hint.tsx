import { useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { artworkHintTexts6800 } from "../../../texts/music/file-details";
import { keyedText } from "../../../texts/read";
import { loadableAddress } from "../../shell/base/address";

interface ArtworkHintProps {
  artwork: MusicRecord1500["artwork6800"];
  /** The code of a language that the title may be sung in. */
  hint: unknown;
  lang: string;
}

function languageName(code: string, language: string): string {
  try {
    return new Intl.DisplayNames(language, { type: "language" }).of(code) ?? code;
  } catch {
    return code;
  }
}

/** What the owner's own package of tags says about a title beyond its file. */
export function ArtworkHint6800({ artwork, hint, lang }: ArtworkHintProps) {
  const [failedUrl, setFailedUrl] = useState("");
  const text = (key: string) => keyedText(artworkHintTexts6800, lang, key);
  return (
    <>
      {artwork && artwork.url !== failedUrl && (
        <figure className="artwork-hint">
          <img
            src={loadableAddress(artwork.url)}
            alt={artwork.album}
            width={82}
            height={82}
            loading="lazy"
            decoding="async"
            referrerPolicy="no-referrer"
            onError={() => setFailedUrl(artwork.url)}
          />
          <figcaption className="quiet">
            {artwork.suggested && `${text("artwork")} · `}
            {artwork.album}
          </figcaption>
        </figure>
      )}
      {typeof hint === "string" && hint !== "" && (
        <p className="quiet">
          {text("language")} · {languageName(hint, lang)}
        </p>
      )}
    </>
  );
}
