/** The pictures of the guest. They are made from one drawing when the program is built. */
type Picture = HTMLImageElement | HTMLCanvasElement;

export interface PetImages {
  walk: Picture;
  rest: Picture;
  front: Picture;
  /** A close-up. */
  impact: Picture;
}

const load = async (name: keyof PetImages) => {
  const image = new Image();
  image.src = `/effects/pet-${name}2000.webp`;
  await image.decode();
  return image;
};

let loading: Promise<PetImages> | undefined;

/** Once for the page and all windows that it fills. */
export function loadPetImages2000(): Promise<PetImages> {
  loading ??= Promise.all([load("walk"), load("rest"), load("front"), load("impact")]).then(
    ([walk, rest, front, impact]) => ({ walk, rest, front, impact }),
  );
  return loading;
}
