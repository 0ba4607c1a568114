import { type ComponentProps, type ReactNode, useState } from "react";
import { useRoot, useRootState } from "./context";

interface CoverImageProps extends Omit<ComponentProps<"img">, "src" | "onError"> {
  /** The address as the medium holds it. */
  cover: string;
  /** It stands in a row of a list. */
  isSmall?: boolean;
  /** Stands there when the picture can't be loaded, as most can't without a network. */
  instead?: ReactNode;
}

export function CoverImage({ cover, isSmall, alt, instead, ...more }: CoverImageProps) {
  const { texts } = useRoot();
  const address = useRootState(() => texts.coverAddress(cover, isSmall));
  const [failed, setFailed] = useState("");
  if (address === failed) return instead;
  return <img {...more} src={address} alt={alt} onError={() => setFailed(address)} />;
}
