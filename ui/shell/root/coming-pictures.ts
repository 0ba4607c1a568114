/**
 * Pictures that somebody chose in the editor and that are still on their way. Whoever chooses one and goes on, or saves
 * at once, gets it all the same.
 */
import { waitWithin } from "../../../shared/async";
import { createStore, type Store } from "../base/store";

/** The medium, or the one content of a video cassette that is open with it. */
export type PictureHolder = "medium" | "content";
export type PictureSide = "front" | "back";

interface ComingPicture {
  readonly holder: PictureHolder;
  readonly side: PictureSide;
  /** The text of the photos that are there goes when it comes. */
  readonly replacesPhoto: boolean;
  /** Whoever waits for it goes on without it. */
  forget(): void;
  /** Fails as the picture does. */
  arrival?: Promise<boolean>;
}

export interface ComingPictures {
  readonly state: Store<{ coming: readonly ComingPicture[] }>;
  /**
   * Hands the picture over when it is there, unless somebody gave it up, chose another or closed the editor first; tells
   * whether it did.
   */
  bring<Picture>(
    holder: PictureHolder,
    side: PictureSide,
    load: () => Promise<Picture>,
    take: (picture: Picture) => void,
    options?: { replacesPhoto?: boolean },
  ): Promise<boolean>;
  /**
   * What is still coming for the holder, or for one side of it, changes nothing any more, nor does the text that waits
   * for it.
   */
  forget(holder?: PictureHolder, side?: PictureSide): void;
  /** Goes on without all that is still coming. The photos that are there stay, and so does their text. */
  giveUp(): void;
  isComing(holder?: PictureHolder, side?: PictureSide): boolean;
  /** Whether a photo is coming that takes the place of one. */
  isPhotoReplaced(holder: PictureHolder): boolean;
  /** Takes what the holder's photos say: at once, or when no other photo came in their place. */
  takeText(holder: PictureHolder, take: () => void): void;
  /** Waits until all are there. Fails with a German message when one doesn't come, or not in time. */
  allArrived(): Promise<void>;
}

/** A host that finds a picture's address silent gives up no later. */
const LONGEST_WAIT_MS = 30_000;
const MISSING = "Das gewählte Bild ist nicht angekommen. Wähle es erneut, oder speichere ohne dieses Bild.";

export function createComingPictures(): ComingPictures {
  const state = createStore<{ coming: readonly ComingPicture[] }>({ coming: [] });
  const isMeant = (picture: ComingPicture, holder?: PictureHolder, side?: PictureSide) =>
    (holder ?? picture.holder) === picture.holder && (side ?? picture.side) === picture.side;

  /** What photos say that may still be replaced. */
  const texts = new Map<PictureHolder, () => void>();
  const isPhotoReplaced = (holder: PictureHolder) =>
    state.get().coming.some((picture) => picture.replacesPhoto && picture.holder === holder);

  function drop(isDropped: (picture: ComingPicture) => boolean): void {
    const { coming } = state.get();
    const dropped = coming.filter(isDropped);
    if (dropped.length === 0) return;
    state.set({ coming: coming.filter((picture) => !isDropped(picture)) });
    takeTexts();
    for (const picture of dropped) picture.forget();
  }

  function takeTexts(): void {
    for (const [holder, take] of texts) {
      if (isPhotoReplaced(holder)) continue;
      texts.delete(holder);
      take();
    }
  }

  const giveUp = () => drop(() => true);

  return {
    state,
    bring(holder, side, load, take, { replacesPhoto = false } = {}) {
      let forgetThis = () => {};
      const forgotten = new Promise<false>((resolve) => {
        forgetThis = () => resolve(false);
      });
      const coming: ComingPicture = { holder, side, replacesPhoto, forget: forgetThis };
      const isAwaited = () => state.get().coming.includes(coming);
      state.set({ coming: [...state.get().coming, coming] });
      drop((picture) => picture !== coming && isMeant(picture, holder, side));
      async function arrive(): Promise<boolean> {
        try {
          const picture = await load();
          if (!isAwaited()) return false;
          if (replacesPhoto) texts.delete(holder);
          take(picture);
          return true;
        } catch (error) {
          if (isAwaited()) throw error;
          return false;
        }
      }
      coming.arrival = Promise.race([arrive(), forgotten]).finally(() =>
        drop((picture) => picture === coming),
      );
      return coming.arrival;
    },
    forget(holder, side) {
      if (holder) texts.delete(holder);
      else texts.clear();
      drop((picture) => isMeant(picture, holder, side));
    },
    giveUp,
    isPhotoReplaced,
    takeText(holder, take) {
      texts.set(holder, take);
      takeTexts();
    },
    isComing: (holder, side) => state.get().coming.some((picture) => isMeant(picture, holder, side)),
    async allArrived() {
      const arrivals = state.get().coming.map(({ arrival }) => arrival);
      function miss(): Error {
        giveUp();
        return new Error(MISSING);
      }
      const timeout = { milliseconds: LONGEST_WAIT_MS, error: miss };
      await waitWithin(() => Promise.all(arrivals), { timeout }).catch(() => {
        throw new Error(MISSING);
      });
    },
  };
}
