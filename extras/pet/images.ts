/** The pictures of the guest. They are made from one drawing when the program is built. */
export interface PetImages {
  walk: HTMLImageElement;
  rest: HTMLImageElement;
  front: HTMLImageElement;
  /** A close-up. */
  impact: HTMLImageElement;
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
