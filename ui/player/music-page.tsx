import { ComingPage } from "../shell/shell/coming-page";

export interface MusicPageProps {
  /** The page stays mounted under every other one, so that the music goes on. */
  visible: boolean;
  mode: "player" | "management";
}

export function MusicLibraryPage1500({ visible }: MusicPageProps) {
  return visible && <ComingPage />;
}
