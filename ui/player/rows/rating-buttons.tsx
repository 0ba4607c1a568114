import { Check, Heart, ThumbsDown } from "lucide-react";
import type { MusicRecord1500 } from "../../../shared/music";
import { favouriteStage } from "../page/ratings";
import { useLabels, useMusicPage, usePageState } from "../screens/context";

interface RatingButtonProps {
  record: MusicRecord1500 | undefined;
  /** In the dock the button is larger and stands alone. */
  large?: boolean;
}

function useRated(record: MusicRecord1500 | undefined) {
  const page = useMusicPage();
  return usePageState(() => record && page.rated(record));
}

export function FavouriteButton({ large = false, record }: RatingButtonProps) {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  const rated = useRated(record);
  const stage = rated ? favouriteStage(rated) : 0;
  const action = [text("addFavourite"), windowText("top110"), text("removeFavourite")][stage];
  return (
    <button
      type="button"
      className="icon favourite"
      data-field-id1988={large ? 3600 : 3505}
      aria-label={`${action} · ${rated ? rated.title || text("untitled") : text("loading")}`}
      data-help1602={action}
      aria-pressed={stage > 0}
      // The name tells the next step, and both stages are pressed.
      aria-description={stage > 0 ? `${text("favourites")} ${stage}` : undefined}
      disabled={!rated}
      onClick={() => record && page.rateMusicRecord1500(record, "favourite")}
    >
      <Heart aria-hidden size={large ? 24 : 18} fill={stage > 0 ? "currentColor" : "none"} />
      {stage > 0 && <span className="stage" data-count={stage} />}
    </button>
  );
}

export function ExclusionButton({ large = false, record }: RatingButtonProps) {
  const page = useMusicPage();
  const { fade, text } = useLabels();
  const rated = useRated(record);
  const isExcluded = rated?.disliked === true;
  const action = fade(isExcluded ? "include" : "exclude");
  return (
    <button
      type="button"
      className="icon exclusion"
      data-field-id1988={3504}
      aria-label={`${action} · ${rated ? rated.title || text("untitled") : text("loading")}`}
      data-help1602={action}
      aria-pressed={isExcluded}
      disabled={!rated}
      onClick={() => record && page.rateMusicRecord1500(record, "dislike")}
    >
      <ThumbsDown aria-hidden size={large ? 22 : 18} />
      {isExcluded && <Check aria-hidden size={12} className="stage" />}
    </button>
  );
}
