/** The control that carries a number; where several do, the one at a place among them. */
export function control<Found extends HTMLElement = HTMLInputElement>(number: number, place = 0): Found {
  return document.querySelectorAll<Found>(`[data-field-id1988="${number}"]`)[place] as Found;
}
