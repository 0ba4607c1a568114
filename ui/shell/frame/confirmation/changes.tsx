/** The changes that remove or replace records. Each brings its words and its work. */
import type { ReactNode } from "react";
import { DamageNotice, RestoreSummary } from "../../../../exchange/restore-summary";
import { briefTitle, recordArtist } from "../../../../records/display";
import { countDemoExamples, withoutDemoExamples } from "../../../../records/samples";
import { formatCount } from "../../base/format-count";
import { useRoot, useRootState } from "../../root/context";
import type { Confirmation, Root } from "../../root/types";

interface ChangeProps<Type extends Confirmation["type"] = Confirmation["type"]> {
  confirmation: Extract<Confirmation, { type: Type }>;
}

interface Change<Type extends Confirmation["type"] = Confirmation["type"]> {
  question: string;
  /** What the last button says. */
  confirm: string;
  /** Shows what exactly would be changed. */
  Content?: (props: ChangeProps<Type>) => ReactNode;
  apply: (root: Root, props: ChangeProps<Type>) => Promise<void>;
}

const changes: { readonly [Type in Confirmation["type"]]: Change<Type> } = {
  one: {
    question: "Diesen Eintrag löschen?",
    confirm: "Jetzt endgültig löschen",
    Content: OneMedium,
    apply: ({ state, saveCollectionItems }, { confirmation: { album } }) =>
      saveCollectionItems(state.get().items.filter(({ id }) => id !== album.id)),
  },
  demo: {
    question: "Nur Demodaten löschen?",
    confirm: "Jetzt sichern und Demodaten löschen",
    Content: SampleMedia,
    async apply(root) {
      await root.saveFormerCollection();
      await root.saveCollectionItems(withoutDemoExamples(root.state.get().items));
      root.markDemoOfferAnswered();
    },
  },
  all: {
    question: "Gesamten Bestand leeren?",
    confirm: "Jetzt sichern und leeren",
    apply: ({ clearCollection }) => clearCollection(),
  },
  restore: {
    question: "Sicherung einlesen",
    confirm: "Jetzt sichern und ersetzen",
    Content: ({ confirmation: { stage, restore } }) => <RestoreSummary stage={stage} restore={restore} />,
    apply: ({ restoreBackup }, { confirmation: { restore } }) => restoreBackup(restore),
  },
  salvage: {
    question: "Mit den noch lesbaren Einträgen weitermachen?",
    confirm: "Jetzt sichern und weitermachen",
    Content: ({ confirmation: { restore } }) => <DamageNotice restore={restore} />,
    apply: ({ restoreBackup }, { confirmation: { restore } }) => restoreBackup(restore),
  },
};

export function changeOf({ type }: Confirmation): Change {
  return changes[type] as Change;
}

function OneMedium({ confirmation: { album } }: ChangeProps<"one">) {
  const { texts } = useRoot();
  return (
    <p>
      <strong>{[recordArtist(album), briefTitle(album)].filter(Boolean).join(" · ")}</strong>
      <br />
      {texts.locationPhrase(album)}
    </p>
  );
}

function SampleMedia() {
  const { translateText, locale } = useRoot();
  const count = useRootState(({ items }) => countDemoExamples(items));
  return (
    <p>
      <strong>
        {formatCount(count, locale())} {translateText("Testmedien im Bestand")}
      </strong>
      <br />
      {translateText(
        "Entfernt nur die mitgelieferten Testmedien. Eigene Einträge bleiben erhalten. Auch bearbeitete Demo-Einträge werden entfernt.",
      )}
    </p>
  );
}
