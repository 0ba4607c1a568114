/** The colours of the drawing, and the line around everything. */
export const INK = "#4b3768";
/**
 * Shapes find these by id through url(#...), so a changed id has to change there too. The centres
 * count in parts of each shape's own box: wool, skin and paw have their light in the upper right
 * wherever they stand.
 */
const COLOURS = `
  <radialGradient id="wool" cx=".62" cy=".3" r=".78"><stop offset="0" stop-color="#ebe3ff"/><stop offset=".6" stop-color="#d8cbfa"/><stop offset="1" stop-color="#bfaeec"/></radialGradient>
  <radialGradient id="shade" cx=".66" cy=".2" r=".95"><stop offset=".35" stop-color="#6b4fae" stop-opacity="0"/><stop offset="1" stop-color="#5a3f9c" stop-opacity=".62"/></radialGradient>
  <radialGradient id="skin" cx=".62" cy=".3" r=".8"><stop offset="0" stop-color="#fffaf1"/><stop offset=".6" stop-color="#ffe9d2"/><stop offset="1" stop-color="#eebfae"/></radialGradient>
  <radialGradient id="paw" cx=".6" cy=".2" r=".9"><stop offset="0" stop-color="#fff3e2"/><stop offset=".6" stop-color="#f8d9c2"/><stop offset="1" stop-color="#d69f9b"/></radialGradient>
  <radialGradient id="eye" cx=".5" cy=".8" r=".8"><stop offset="0" stop-color="#7a4fb8"/><stop offset=".55" stop-color="#37215f"/><stop offset="1" stop-color="#21133f"/></radialGradient>
  <radialGradient id="under"><stop offset=".72" stop-color="#513893" stop-opacity=".42"/><stop offset="1" stop-color="#513893" stop-opacity="0"/></radialGradient>
  <radialGradient id="blush"><stop offset="0" stop-color="#ff8f9c" stop-opacity=".55"/><stop offset="1" stop-color="#ff8f9c" stop-opacity="0"/></radialGradient>`;
/**
 * Ids hold for the whole SVG document, so one copy serves the cells of a sheet.
 */
export const colours = `<defs>${COLOURS}</defs>`;

/**
 * In units of the drawing. Where a stroke is twice as wide, the fill covers its inner half.
 */
export const OUTLINE = 5.5;

/** A number of the drawing, as exact as anybody can see. */
export const n = (value: number) => Math.round(value * 10) / 10;
