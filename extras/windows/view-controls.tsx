/** How the player is spread over windows: the mode, the windows, and the places that they keep. */
import { AppWindow, Check } from "lucide-react";
import type { WindowMode, WindowRole } from "../../shared/bridge";
import { sequence } from "../../shared/player-editions120";
import { workspaceTexts } from "../../texts/music/workspace";
import { keyedText } from "../../texts/read";
import { CardButton } from "../../ui/shell/base/card";
import { useStore } from "../../ui/shell/base/store";
import type { PlayerWorkspace110, WorkspaceState } from "./workspace";
import "./view-controls.css";

/** Beside each of them stands what has to come first. */
const openable = ["spectrum", "library", "queue"] as const;

interface ViewControlsProps {
  workspace: PlayerWorkspace110;
  lang: string;
}

export function WorkspaceViewControls110({ lang, workspace }: ViewControlsProps) {
  const text = (key: string) => keyedText(workspaceTexts, lang, key);
  const mode = useStore(workspace.state, (state) => state.mode);
  return (
    <CardButton
      id="player-windows"
      field={3987}
      className="flat window-choice"
      name={text("view")}
      label={
        <>
          <AppWindow aria-hidden />
          <span>{text("view")}</span>
        </>
      }
    >
      <label className="field" data-field-id1988="3983">
        {text("view")}
        <select value={mode} onChange={({ target }) => workspace.select(target.value as WindowMode)}>
          <option value="r2">{text("r2")}</option>
          <option value="dj">{text("dj")}</option>
        </select>
      </label>
      {mode === "dj" && (
        <div className="window-head quiet" aria-hidden>
          <span>{text("window")}</span>
          <span>{text("opensAfter")}</span>
        </div>
      )}
      <ul className="window-places">
        {(mode === "dj" ? sequence : sequence.slice(0, 1)).map((earlier, place) => {
          const role = openable[place];
          return (
            <li key={earlier}>
              {role && <OpenButton role={role} workspace={workspace} text={text} />}
              {mode === "dj" && <ConfirmButton role={earlier} workspace={workspace} text={text} />}
            </li>
          );
        })}
      </ul>
    </CardButton>
  );
}

interface RoleProps<Role> {
  role: Role;
  workspace: PlayerWorkspace110;
  text(key: string): string;
}

function OpenButton({ role, text, workspace }: RoleProps<"spectrum" | "library" | "queue">) {
  const isAllowed = useStore(workspace.state, ({ allowed }) => allowed.includes(role));
  const isNext = useStore(
    workspace.state,
    (state) => state.mode === "dj" && !isOpen(role, state) && !state.confirmed.includes(role),
  );
  return (
    <button
      type="button"
      data-field-id1988="3984"
      data-field-key1988={role}
      className={isNext ? "next" : undefined}
      disabled={!isAllowed}
      onClick={() => (role === "spectrum" ? workspace.openEq() : workspace.open(role))}
    >
      {text(role)}
    </button>
  );
}

function isOpen(role: WindowRole, { openRoles, spectrum }: WorkspaceState): boolean {
  return role === "main" || (role === "spectrum" ? spectrum : openRoles.some((open) => open === role));
}

/** Each window waits for the one before it to have its place. */
function ConfirmButton({ role, text, workspace }: RoleProps<(typeof sequence)[number]>) {
  const position = useStore(workspace.state, ({ positions }) => positions[role]);
  const mayConfirm = useStore(workspace.state, (state) => {
    const earlier = sequence.slice(0, sequence.indexOf(role));
    return isOpen(role, state) && earlier.every((each) => state.confirmed.includes(each));
  });
  const isShown = useStore(workspace.state, (state) => role !== "queue" || isOpen(role, state));
  if (!isShown) return null;
  const isConfirmed = position === "confirmed";
  return (
    <button
      type="button"
      data-field-id1988="3985"
      data-field-key1988={role}
      className={isConfirmed ? "flat" : "next"}
      disabled={isConfirmed || !mayConfirm || position === undefined}
      onClick={() => workspace.confirm(role)}
    >
      {isConfirmed && <Check aria-hidden />}
      <span>
        {text(role === "main" ? "player" : role)} · {text(isConfirmed ? "positionConfirmed" : "confirm")}
      </span>
    </button>
  );
}
