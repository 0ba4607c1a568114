/** What plays, and the buttons for it. */
import { ChevronDown, ChevronUp, House, ListMusic } from "lucide-react";
import { type ReactNode, useState } from "react";
import { RADIO_STATIONS } from "../../../shared/service-addresses";
import { translateSettingsText } from "../../../texts/translate";
import { useRoot } from "../../shell/root/context";
import { savePlayerSettings } from "../page/player-settings";
import { MusicNativeError1500, musicErrorKey1500 } from "../request";
import { ExclusionButton, FavouriteButton } from "../rows/rating-buttons";
import { AlbumCover } from "../screens/album-cover";
import {
  useCurrentRecord,
  useCurrentTitle,
  useLabels,
  useMusicPage,
  usePageState,
  usePlayerState,
} from "../screens/context";
import { ManualFader110 } from "./manual-fader";
import { QueuePreview } from "./queue-preview";
import { PlayerQuickSearch1970 } from "./quick-search";
import { RadioChoice110, RadioStatus, useRadio, useStationName } from "./radio-choice";
import { TitleCounter3100 } from "./title-counter";
import { Crossfade, SeekRow, Transport } from "./transport";
import { VolumeControl2000 } from "./volume-control";

/** Whether two lines hold the letters in the large size: always, without a picture beside them, or never. */
function lengthOf({ length }: string): "short" | "middle" | "long" {
  return length > 45 ? "long" : length > 26 ? "middle" : "short";
}

interface PlayerDockProps {
  onClose?: (() => void) | undefined;
  /** Stands at its foot. */
  petSwitch?: ReactNode;
}

export function PlayerDock({ onClose, petSwitch }: PlayerDockProps) {
  const current = useCurrentRecord();
  // What the music stopped at is no picture for a station.
  const record = useRadio(({ playing }) => playing) ? undefined : current;
  const { text } = useLabels();
  const isSeparate = usePageState((state) => state.separate);
  const isAlone = usePageState((state) => state.libraryWindow);
  return (
    <section className="player-dock" aria-label={text("startPlayer")} data-alone={isAlone || undefined}>
      <div className="dock-main">
        <div className="dock-title">
          <AlbumCover record={record} />
          <NowPlaying />
          <FavouriteButton record={record} large />
          <ExclusionButton record={record} large />
        </div>
        <div className="dock-tools">
          <QueueButton />
          {onClose && !isSeparate && <HomeButton onClose={onClose} />}
          <RadioChoice110 />
          <VolumeControl2000 />
        </div>
        <SeekRow />
        <Transport />
        <PlayerProblem />
        <AddedTitles />
      </div>
      <MoreOfDock>
        <IncludeOnce />
        {isSeparate && <ManualFader110 />}
        <Crossfade />
        {isAlone ? <QueuePreview /> : <PlayerQuickSearch1970 />}
        <TitleCounter3100 />
        <LoudnessSwitch />
        {petSwitch}
      </MoreOfDock>
    </section>
  );
}

/** What is needed less often. In small windows it opens upwards from the bar of what plays. */
function MoreOfDock({ children }: { children: ReactNode }) {
  const { text } = useLabels();
  const [isOpen, setOpen] = useState(false);
  const Arrow = isOpen ? ChevronDown : ChevronUp;
  return (
    <>
      <button
        type="button"
        className="icon dock-opener"
        data-field-id1988="3919"
        aria-label={text("startPlayer")}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Arrow aria-hidden />
      </button>
      <div className="dock-more" data-open={isOpen || undefined}>
        {children}
      </div>
    </>
  );
}

function NowPlaying() {
  const nameOf = useStationName();
  const station = useRadio((radio) => (radio.playing ? radio.station : undefined));
  if (!station) return <PlayingTitle />;
  return (
    <div className="now-playing-title">
      <strong className="title" data-length="short">
        {nameOf(station)}
      </strong>
      <span className="artist">{RADIO_STATIONS[station].name}</span>
      <RadioStatus />
    </div>
  );
}

function PlayingTitle() {
  const { help, player: playerText, text } = useLabels();
  const record = useCurrentRecord();
  const usingFallback = usePlayerState((state) => state.usingFallback);
  const source = usePlayerState((state) => state.source);
  const title = useCurrentTitle();
  const format = source?.format ?? record?.format;
  const mode = { vbr: "VBR · ", average: `${playerText("average")} ` }[source?.bitrateMode ?? ""] ?? "";
  const rate = (source ?? record)?.bitrate;
  // What has no room is told where the pointer rests.
  const artist = `${record?.artist ?? ""}${usingFallback ? ` · ${text("usingFallback")}` : ""}`;
  const whole = `${title} · ${artist}`.length > 45 ? [title, artist].filter(Boolean).join(" · ") : undefined;
  const bitrate = rate ? `${mode}${Math.round(rate / 1000)} kbit/s` : text("unknown");
  return (
    <div className="now-playing-title">
      <strong className="title" data-length={lengthOf(title)} data-help1602={whole}>
        {title}
      </strong>
      <RadioStatus />
      <span className="artist" data-help1602={whole}>
        {artist}
      </span>
      {format && (
        <small className="quiet" data-help1602={help("rate")}>
          {format.toUpperCase()} · {bitrate}
        </small>
      )}
    </div>
  );
}

function QueueButton() {
  const page = useMusicPage();
  const { text } = useLabels();
  const ahead = usePlayerState(({ index, queue }) => Math.max(0, queue.length - index - 1));
  return (
    <button
      type="button"
      className="flat"
      data-field-id1988={3601}
      data-help1602={text("queue")}
      onClick={() => page.openDialog({ queue: true })}
    >
      <ListMusic aria-hidden />
      <span>{text("futureQueueCount", { count: ahead })}</span>
    </button>
  );
}

function HomeButton({ onClose }: { onClose(): void }) {
  const { text } = useLabels();
  return (
    <button
      type="button"
      className="icon home"
      data-field-id1988={3604}
      data-help1602={text("homePlayer")}
      aria-label={text("homePlayer")}
      onClick={onClose}
    >
      <House aria-hidden />
    </button>
  );
}

function IncludeOnce() {
  const page = useMusicPage();
  const { fade } = useLabels();
  const isOn = usePageState((state) => state.includeOnce);
  return (
    <label className="choice" data-field-id1988={3602}>
      <input
        type="checkbox"
        data-field-id1988={3603}
        checked={isOn}
        onChange={({ target }) => page.state.set({ includeOnce: target.checked })}
      />
      {fade("includeOnce")}
    </label>
  );
}

function LoudnessSwitch() {
  const page = useMusicPage();
  const { player } = page;
  const isOn = usePlayerState((state) => state.loudness1950 === true);
  const status = usePlayerState((state) => state.loudnessStatus1950);
  const gain = usePlayerState((state) => state.loudnessGainDb1950 ?? 0);
  const settingsText = (german: string) => translateSettingsText(page.language(), german);
  const statusTexts: Partial<Record<string, string>> = {
    pending: "Änderung ab nächstem Titel",
    measuring: "Pegelanalyse läuft …",
    ready: "Anpassung aktiv",
    unavailable: "Pegelanpassung nicht verfügbar",
  };
  // Rounded first: a trace below 0 would show as "-0.0".
  const shownGain = Math.round(gain * 10) / 10 || 0;
  const shown = settingsText(statusTexts[status ?? ""] ?? (isOn ? "Ohne Messwert: Originalpegel" : "Aus"));
  return (
    <div className="loudness">
      <label
        className="choice"
        data-field-id1988={3621}
        data-field-code="5.1.20"
        data-help1602={settingsText(
          "Titel werden auf eine gemeinsame Lautheit angeglichen, soweit die Spitzenreserve es erlaubt. Die Dynamik und die Musikdateien bleiben erhalten. Die erste Messung kann kurz dauern.",
        )}
      >
        <input
          type="checkbox"
          checked={isOn}
          onChange={({ target }) => {
            player.setLoudness1950(target.checked);
            savePlayerSettings(player);
          }}
        />
        {settingsText("Lautstärke automatisch angleichen")}
      </label>
      <span className="quiet" data-field-id1988={3622}>
        {shown}
        {status === "ready" && ` · ${shownGain >= 0 ? "+" : ""}${shownGain.toFixed(1)} dB`}
      </span>
    </div>
  );
}

function PlayerProblem() {
  const { navigateTo } = useRoot();
  const { text } = useLabels();
  const record = useCurrentRecord();
  const isAway = usePageState(({ progress }) =>
    record?.locations.some(({ rootId }) => progress?.awayRoots?.includes(rootId)),
  );
  const error = usePlayerState((state) => state.error);
  const code = usePlayerState((state) => state.errorCode);
  const isLoading = usePlayerState((state) => state.loading);
  if (code === "unavailable" && isAway) {
    return (
      <div className="notice danger" role="alert" data-field-id1988={3624}>
        <div className="stack">
          <p>{text("musicOutOfReachHelp")}</p>
          <button type="button" data-field-id1988="4004" onClick={() => navigateTo("music")}>
            {text("musicSetupAction")}
          </button>
        </div>
      </div>
    );
  }
  if (error !== undefined) {
    return (
      <p className="notice danger" role="alert" data-field-id1988={3624}>
        {text(playerErrorKey(code))}
      </p>
    );
  }
  return (
    <p className="visually-hidden" role="status" data-field-id1988={3625}>
      {isLoading && text("buffering")}
    </p>
  );
}

/** Says that titles were added, which others see from the number. That titles pass needs no word. */
function AddedTitles() {
  const { text } = useLabels();
  const length = usePlayerState(({ queue }) => queue.length);
  const count = usePlayerState(({ index, queue }) => Math.max(0, queue.length - index - 1));
  const [said, setSaid] = useState({ length, text: "" });
  if (length !== said.length) {
    setSaid({ length, text: length > said.length ? text("futureQueueCount", { count }) : "" });
  }
  return (
    <p className="visually-hidden" role="status">
      <span key={said.length}>{said.text}</span>
    </p>
  );
}

/** The key of the text that tells why nothing plays. */
export function playerErrorKey(code = ""): string {
  const lower = code.toLowerCase();
  if (/source_|vault_|device_lock/.test(lower)) return musicErrorKey1500(new MusicNativeError1500("", code));
  if (lower === "recording_too_long") return "recordingTooLong";
  return lower === "timeout" ? "timeout" : "playbackError";
}
