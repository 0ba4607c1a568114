/** What a sync, a merge or a restore would do, and the choices that it needs. */
import { CircleCheck, TriangleAlert } from "lucide-react";
import { backupKindsOf } from "../../documents/backup-scope";
import type { MediaKind } from "../../records/kinds";
import type { Language } from "../../shared/languages";
import { backupScopeTextsFor } from "../../texts/backup-scope";
import { type CloudTexts, cloudChangeHeadings, cloudPanelTexts } from "../../texts/cloud-panel";
import { keyedText } from "../../texts/read";
import { withColon } from "../../texts/with-colon";
import { formatCount } from "../../ui/shell/base/format-count";
import { useRoot } from "../../ui/shell/root/context";
import type { ChoiceWords } from "../../ui/shell/root/open-choices";
import { KindChanges } from "../restore-summary";
import { BackupScopeChooser } from "../scope-chooser";
import { ChangeCounts, PreviewHeading, SyncConflicts } from "../sync-values";
import { backupTime } from "./backup-time";
import { CHANGES, ChangeLists, MediaDetails } from "./change-lists";
import { type Changes, hasNews, type SyncPreview } from "./contract";

interface CloudPreviewProps {
  lang: Language;
  texts: CloudTexts;
  preview: SyncPreview;
  disabled: boolean;
  /** The user did, and no look in the background. */
  isAsked: boolean;
  onKinds(kinds: readonly MediaKind[] | undefined): void;
  onChoose(key: string, side: "local" | "remote"): void;
  onApply(): void;
  onCancel(): void;
}

const SYNC_CHOICES: ChoiceWords = {
  question: "Alle Entscheidungen für diesen Abgleich verwerfen?",
  atExit:
    "Deine Entscheidungen für den Abgleich sind noch nicht übernommen. Beim Beenden gehen sie verloren.",
};

export function CloudPreview(props: CloudPreviewProps) {
  const { lang, texts, preview, disabled, onKinds, onChoose, onApply, onCancel } = props;
  const { sourceBackup, sourceName, restorePlan, localChanges, cloudChanges, conflicts, choices } = preview;
  const { locale } = useRoot();
  const [here, there] = cloudChangeHeadings(lang);
  const words = { added: texts.add, edited: texts.edit, deleted: texts.remove };
  const isDecided = conflicts.every(({ key }) => Object.hasOwn(choices, key));
  const countsOf = (changes: Changes) =>
    CHANGES.map((change) => `${words[change]} ${formatCount(changes[change].length, locale())}`).join(" · ");
  const isSame = preview.kind === "sync" && !hasNews(preview);
  return (
    <section className="cloud-preview">
      <PreviewHeading isAsked={props.isAsked}>
        {texts.preview}
        {sourceName && <span className="quiet"> · {backupTime(sourceName, locale())}</span>}
      </PreviewHeading>
      {isSame && (
        <p className="notice good">
          <CircleCheck aria-hidden />
          <span>{keyedText(cloudPanelTexts, lang, "same")}</span>
        </p>
      )}
      <div className="sync-directions">
        <div>
          {cloudChanges && <p className="quiet">{texts.local}</p>}
          <ChangeLists changes={preview.counts} words={words} number={3843} />
        </div>
        {cloudChanges && (
          <div>
            <p className="quiet">{there}</p>
            <ChangeCounts counts={cloudChanges} words={words} />
          </div>
        )}
      </div>
      {sourceBackup && (
        <p className="quiet">
          Discogs: {sourceBackup.catalog?.length ?? "–"} /{" "}
          {Object.keys(sourceBackup.releaseDetails ?? {}).length}
        </p>
      )}
      {preview.kind === "restore" && sourceBackup && (
        <BackupScopeChooser
          lang={lang}
          value={restorePlan?.selectedKinds}
          onChange={onKinds}
          availableKinds={backupKindsOf(sourceBackup)}
          disabled={disabled}
          restore
        />
      )}
      {preview.kind === "restore" && <KindChanges changes={preview.basis.restore?.kindChanges ?? []} />}
      {restorePlan && restorePlan.conflicts.length > 0 && <KeptReleases lang={lang} plan={restorePlan} />}
      {preview.kind === "sync" && localChanges && (
        <MediaDetails
          lines={CHANGES.flatMap((change) =>
            localChanges[change].map((medium) => ({ change: words[change], medium })),
          )}
          heading={`${withColon(here)} ${countsOf(localChanges)}`}
          number={3842}
        />
      )}
      <SyncConflicts
        conflicts={conflicts}
        choices={choices}
        titleOf={({ key }) => conflicts.find((conflict) => conflict.key === key)?.title}
        words={{ ...texts, legend: texts.conflict }}
        called={SYNC_CHOICES}
        numbers={{ group: 3844, legend: 3845, local: { button: 3846 }, remote: { button: 3847 } }}
        disabled={disabled}
        onChoose={onChoose}
      />
      <div className="sync-decision">
        <p className="quiet">{texts.safety}</p>
        <div className="row">
          <button
            type="button"
            className={isSame ? "cloud-apply" : "primary cloud-apply"}
            data-field-id1988="3848"
            disabled={disabled || !isDecided}
            onClick={onApply}
          >
            {texts.apply}
          </button>
          <button type="button" data-field-id1988="3849" disabled={disabled} onClick={onCancel}>
            {texts.cancel}
          </button>
        </div>
      </div>
    </section>
  );
}

/** Releases of which the collection has other details than the backup. */
function KeptReleases({ lang, plan }: { lang: Language; plan: NonNullable<SyncPreview["restorePlan"]> }) {
  const { locale } = useRoot();
  const texts = backupScopeTextsFor(lang);
  const releases = [...new Set(plan.conflicts.map(({ releaseId }) => releaseId))];
  return (
    <p className="notice warning" data-field-id1988="3841">
      <TriangleAlert aria-hidden />
      <span>
        {withColon(texts.conflicts)} {plan.conflicts.length.toLocaleString(locale())}. {texts.kept} (
        {releases.join(", ")})
      </span>
    </p>
  );
}
