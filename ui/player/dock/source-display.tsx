/** Where the title that plays comes from, in the window's head. */
import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { playerSourceTexts } from "../../../texts/music/dock";
import { keyedText } from "../../../texts/read";
import { readStored, writeStored } from "../../shell/base/storage";
import type { PlayerSource } from "../engine/player";
import { useMusicPage, usePlayerState } from "../screens/context";
import { useRadio } from "./radio-choice";

const KEY = "diz-player-source-visible";
/** OneDrive's own folder, also with the name of a company behind it. */
const ONEDRIVE_FOLDER = /[\\/]onedrive( - [^\\/]+)?[\\/]/i;

export function playerSourceLabel(source: PlayerSource | undefined, language: string, radio = false): string {
  if (radio) return "Internet-Radio";
  const text = (key: string) => keyedText(playerSourceTexts, language, key);
  if (!source) return text("none");
  const { sourceKind, sourcePath: path = "", sourceRole } = source;
  const drive = /^[a-z]:/i.exec(path)?.[0].toUpperCase();
  const withDrive = (name: string) => (drive ? `${name} (${drive})` : name);
  if (sourceKind === "onedrive" || sourceRole === "onedrive" || ONEDRIVE_FOLDER.test(path)) {
    return withDrive("OneDrive");
  }
  if (sourceKind === "smb" || path.startsWith("\\\\")) return drive ?? text("network");
  return withDrive(text("local"));
}

export function PlayerSourceDisplay() {
  const page = useMusicPage();
  const text = (key: string) => keyedText(playerSourceTexts, page.language(), key);
  const source = usePlayerState(({ recordId, source }) =>
    source?.recordId === recordId ? source : undefined,
  );
  const isRadio = useRadio(({ playing }) => playing);
  const [isVisible, setVisible] = useState(() => readStored(KEY) !== "false");
  const action = text(isVisible ? "hide" : "show");
  const Icon = isVisible ? Eye : EyeOff;
  return (
    <p className="player-source">
      {isVisible && (
        <span>
          {text("source")} · <strong>{playerSourceLabel(source, page.language(), isRadio)}</strong>
        </span>
      )}
      <button
        type="button"
        className="icon"
        data-field-id1988="3934"
        aria-label={action}
        aria-pressed={isVisible}
        data-help1602={action}
        onClick={() => {
          writeStored(KEY, String(!isVisible));
          setVisible(!isVisible);
        }}
      >
        <Icon aria-hidden />
      </button>
    </p>
  );
}
