/** The changes that remove or replace records. Each brings its words and its work. */
import type { ReactNode } from "react";
import { displayTitle, recordArtist } from "../../collection/rules/display";
import { useRoot } from "../root/context";
import type { Confirmation, Root } from "../root/types";

interface Change {
  question: string;
  /** What the last button says. */
  confirm: string;
  /** Shows what exactly would be changed. */
  Content: (props: { confirmation: Confirmation }) => ReactNode;
  apply: (root: Root, confirmation: Confirmation) => Promise<void>;
}

export const changes: Readonly<Record<Confirmation["type"], Change>> = {
  one: {
    question: "Diesen Eintrag löschen?",
    confirm: "Jetzt endgültig löschen",
    Content: OneMedium,
    apply: ({ state, saveCollectionItems }, { album }) =>
      saveCollectionItems(state.get().items.filter(({ id }) => id !== album.id)),
  },
};

function OneMedium({ confirmation: { album } }: { confirmation: Confirmation }) {
  const { search } = useRoot();
  return (
    <p>
      <strong>{[recordArtist(album), displayTitle(album)].filter(Boolean).join(" · ")}</strong>
      <br />
      {search.locationPhrase(album)}
    </p>
  );
}
