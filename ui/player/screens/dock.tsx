/** What plays, and the buttons for it. */
import {
  Blend,
  FastForward,
  House,
  ListMusic,
  Pause,
  Play,
  Rewind,
  SkipBack,
  SkipForward,
  Square,
  Volume2,
} from "lucide-react";
import { useEffect } from "react";
import { translateSettingsText } from "../../texts/translate";
import { formatDuration1500 } from "../list-values";
import { savePlayerSettings } from "../page/player-settings";
import { fetchMusicRecord1500, MusicNativeError1500, musicErrorKey1500 } from "../request";
import { useCurrentRecord, useLabels, useMusicPage, usePageState, usePlayerState } from "./context";
import { QuickSearch } from "./quick-search";
import { ExclusionButton, FavouriteButton } from "./rating-buttons";

const SKIP_SECONDS = 10;
const crossfadeSeconds = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];

export function PlayerDock({ onClose }: { onClose?: (() => void) | undefined }) {
  useCurrentRecordLookup();
  return (
    <section className="player-dock">
      <div className="dock-main">
        <NowPlaying />
        <SeekRow />
        <Transport />
        <PlayerProblem />
      </div>
      <div className="dock-more">
        <CurrentTitleButtons />
        <Volume />
        <Crossfade />
        <QuickSearch />
        <DockFooter />
        {onClose && <HomeButton onClose={onClose} />}
      </div>
    </section>
  );
}

/** A title that no list has shown yet is asked for. */
function useCurrentRecordLookup(): void {
  const page = useMusicPage();
  const recordId = usePlayerState((state) => state.recordId);
  const isReady = usePageState((state) => state.status?.ready === true);
  useEffect(() => {
    if (!recordId || !isReady || page.recordOf(recordId)) return;
    fetchMusicRecord1500(recordId).then(
      ({ record }) => record && page.addRecords([record]),
      () => undefined,
    );
  }, [isReady, page, recordId]);
}

function NowPlaying() {
  const { help, player: playerText, text } = useLabels();
  const record = useCurrentRecord();
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const usingFallback = usePlayerState((state) => state.usingFallback);
  const source = usePlayerState((state) => state.source);
  const title = record ? record.title || text("untitled") : text(hasTitle ? "loading" : "noPlayback");
  const format = source?.format ?? record?.format;
  const mode = { vbr: "VBR · ", average: `${playerText("average")} ` }[source?.bitrateMode ?? ""] ?? "";
  const rate = source?.bitrate ?? record?.bitrate;
  const bitrate = rate ? `${mode}${Math.round(rate / 1000)} kbit/s` : text("unknown");
  return (
    <div className="now-playing-title">
      <strong className="title">{title}</strong>
      <span>
        {record?.artist}
        {usingFallback && ` · ${text("usingFallback")}`}
      </span>
      {format && (
        <small className="quiet" title={help("rate")}>
          {format.toUpperCase()} · {bitrate}
        </small>
      )}
    </div>
  );
}

function CurrentTitleButtons() {
  const page = useMusicPage();
  const { fade, text } = useLabels();
  const record = useCurrentRecord();
  const ahead = usePlayerState(({ index, queue }) => Math.max(0, queue.length - index - 1));
  const includeOnce = usePageState((state) => state.includeOnce);
  return (
    <>
      <div className="row">
        <FavouriteButton record={record} large />
        <ExclusionButton record={record} large />
        <button
          type="button"
          data-field-id1988={3601}
          title={text("queue")}
          onClick={() => page.openDialog({ queue: true })}
        >
          <ListMusic aria-hidden size={18} />
          {text("futureQueueCount", { count: ahead })}
        </button>
      </div>
      <label className="choice include-once" data-field-id1988={3602}>
        <input
          type="checkbox"
          data-field-id1988={3603}
          checked={includeOnce}
          onChange={({ target }) => page.state.set({ includeOnce: target.checked })}
        />
        {fade("includeOnce")}
      </label>
    </>
  );
}

function HomeButton({ onClose }: { onClose(): void }) {
  const { text } = useLabels();
  return (
    <button type="button" className="home" data-field-id1988={3604} onClick={onClose}>
      <House aria-hidden size={18} />
      {text("homePlayer")}
    </button>
  );
}

function SeekRow() {
  const { player } = useMusicPage();
  const { text } = useLabels();
  const record = useCurrentRecord();
  const currentTime = usePlayerState((state) => state.currentTime);
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const duration = usePlayerState((state) => state.duration) || record?.durationSec || 0;
  const left = Math.max(0, Math.ceil(duration - currentTime));
  const two = (value: number) => String(value).padStart(2, "0");
  return (
    <div className="seek-row" data-field-id1988={3614}>
      <span className="number">{formatDuration1500(currentTime)}</span>
      <input
        type="range"
        data-field-id1988={3615}
        aria-label={text("seek")}
        min={0}
        max={Math.max(1, duration)}
        step={0.1}
        value={Math.min(currentTime, Math.max(1, duration))}
        disabled={!hasTitle}
        onChange={({ target }) => player.seek(Number(target.value))}
      />
      <span className="number">{formatDuration1500(duration)}</span>
      <span className="number quiet" title={text("remainingTime")}>
        {hasTitle && duration > 0 ? `−${two(Math.floor(left / 60))}:${two(left % 60)}` : "—"}
      </span>
    </div>
  );
}

function Transport() {
  const page = useMusicPage();
  const { player } = page;
  const { help, player: playerText, text } = useLabels();
  const hasQueue = usePlayerState((state) => state.queue.length > 0);
  const hasNext = usePlayerState((state) => state.index + 1 < state.queue.length);
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const isActive = usePlayerState((state) => state.playing || state.loading);
  const hasSelection = usePageState((state) => state.selection.size > 0);

  const follow = () => page.state.set({ following: true });
  function play(): void {
    if (hasQueue) void player.play();
    else void page.playMusicIds1500([...page.state.get().selection]);
  }
  function skip(seconds: number): void {
    const { currentTime, duration } = player.getState();
    const target = Math.max(0, currentTime + seconds);
    player.seek(duration > 0 ? Math.min(duration, target) : target);
  }

  return (
    <div className="row transport">
      <button
        type="button"
        className="icon"
        data-field-id1988={3605}
        aria-label={text("previous")}
        title={text("previous")}
        disabled={!hasQueue}
        onClick={() => {
          follow();
          void player.previous();
        }}
      >
        <SkipBack aria-hidden size={20} />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3606}
        aria-label={playerText("rewind")}
        title={playerText("rewind")}
        disabled={!hasTitle}
        onClick={() => skip(-SKIP_SECONDS)}
      >
        <Rewind aria-hidden size={20} />
      </button>
      {isActive ? (
        <button
          type="button"
          className="primary icon play-pause"
          data-field-id1988={3608}
          aria-label={text("pause")}
          title={help("pause")}
          onClick={() => player.pause()}
        >
          <Pause aria-hidden size={24} fill="currentColor" />
        </button>
      ) : (
        <button
          type="button"
          className="primary icon play-pause"
          data-field-id1988={3607}
          aria-label="Play"
          title="Play"
          disabled={!hasQueue && !hasSelection}
          onClick={play}
        >
          <Play aria-hidden size={24} fill="currentColor" />
        </button>
      )}
      <button
        type="button"
        className="icon"
        data-field-id1988={3609}
        aria-label="Stop"
        title={help("stop")}
        disabled={!hasTitle}
        onClick={() => player.stop()}
      >
        <Square aria-hidden size={18} fill="currentColor" />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3610}
        aria-label={playerText("forward")}
        title={playerText("forward")}
        disabled={!hasTitle}
        onClick={() => skip(SKIP_SECONDS)}
      >
        <FastForward aria-hidden size={20} />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3611}
        aria-label={text("next")}
        title={text("next")}
        disabled={!hasNext}
        onClick={() => {
          follow();
          void player.next();
        }}
      >
        <SkipForward aria-hidden size={20} />
      </button>
    </div>
  );
}

function Volume() {
  const { player } = useMusicPage();
  const { text } = useLabels();
  const volume = usePlayerState((state) => state.volume);
  return (
    <label className="volume">
      <Volume2 aria-hidden size={18} />
      <input
        type="range"
        aria-label={text("volume")}
        title={`${text("volume")}: ${Math.round(volume * 100)} %`}
        min={0}
        max={1}
        step={0.01}
        value={volume}
        onChange={({ target }) => {
          player.setVolume(Number(target.value));
          savePlayerSettings(player);
        }}
      />
    </label>
  );
}

function Crossfade() {
  const page = useMusicPage();
  const { player } = page;
  const { fade, text } = useLabels();
  const crossfade = usePlayerState((state) => state.crossfade);
  const isFading = usePlayerState((state) => state.crossfading === true);
  const mayFade = usePlayerState(
    ({ index, loading, playing, queue }) => playing && !loading && index + 1 < queue.length,
  );
  return (
    <div className="row crossfade">
      <button
        type="button"
        data-field-id1988={3612}
        aria-label={fade("fadeNow")}
        aria-busy={isFading}
        title={fade("fadeHelp")}
        disabled={!mayFade || isFading}
        onClick={() => {
          page.state.set({ following: true });
          void player.fadeNext();
        }}
      >
        <Blend aria-hidden size={18} />
        {fade(isFading ? "fading" : "fadeNow")}
      </button>
      <select
        data-field-id1988={3619}
        aria-label={text("crossfade")}
        title={text("crossfade")}
        value={crossfade}
        onChange={({ target }) => {
          player.setCrossfade(Number(target.value));
          savePlayerSettings(player);
        }}
      >
        <option value={0}>
          {text("crossfade")}: {text("off")}
        </option>
        {crossfadeSeconds.map((count) => (
          <option key={count} value={count}>
            {text("seconds", { count })}
          </option>
        ))}
      </select>
    </div>
  );
}

function DockFooter() {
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
  const shown = settingsText(statusTexts[status ?? ""] ?? (isOn ? "Ohne Messwert: Originalpegel" : "Aus"));
  return (
    <footer className="row dock-footer">
      <label
        className="choice"
        data-field-id1988={3621}
        title={settingsText(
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
        {status === "ready" && ` · ${gain >= 0 ? "+" : ""}${gain.toFixed(1)} dB`}
      </span>
    </footer>
  );
}

function PlayerProblem() {
  const { text } = useLabels();
  const error = usePlayerState((state) => state.error);
  const code = usePlayerState((state) => state.errorCode);
  const isLoading = usePlayerState((state) => state.loading);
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

/** The key of the text that tells why nothing plays. */
export function playerErrorKey(code = ""): string {
  const lower = code.toLowerCase();
  if (/source_|vault_|device_lock/.test(lower)) return musicErrorKey1500(new MusicNativeError1500("", code));
  return lower === "timeout" ? "timeout" : "playbackError";
}
