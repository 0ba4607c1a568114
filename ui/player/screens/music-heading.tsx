import { Music } from "lucide-react";
import { useLabels, usePageState } from "./context";

/** What the page is about. In the player it shares a line with the list's own controls. */
export function MusicHeading() {
  const { text, window: windowText } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  return (
    <header className="music-heading">
      <h1>
        <Music aria-hidden size={20} />
        {isPlayer ? windowText("library") : text("musicManagement")}
      </h1>
      <p className="quiet">{text(isPlayer ? "subtitle" : "indexOnly")}</p>
    </header>
  );
}
