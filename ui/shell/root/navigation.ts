/** The pages of the main window, and the menus through which a person reaches them. */
import { translateKey } from "../../../texts/translate";

export type MenuPageId =
  | "menu"
  | "menu-collection"
  | "menu-discogs"
  | "menu-data"
  | "menu-import-export"
  | "menu-transfer"
  | "settings"
  | "menu-system"
  | "menu-help";

export type AppPageId =
  | MenuPageId
  | "home"
  | "player"
  | "music"
  | "collection"
  | "export"
  | "statistics"
  | "print"
  | "catalog"
  | "media-overview"
  | "discogs-online"
  | "backup"
  | "import1010"
  | "sync"
  | "exchange1020"
  | "paths1950"
  | "appearance"
  | "media1200"
  | "voice"
  | "service"
  | "advertisement1950"
  | "update1020"
  | "help"
  | "history1010"
  | "about"
  | "radio1980";

/** `add` opens the editor and `crest` a dialog; neither changes the page. */
export type MenuTarget = AppPageId | "add" | "crest";

/**
 * One line of a menu. Without `isKey` the label is taken as German text to be translated, with it
 * as a key to look up, so label and flag have to be changed together.
 */
interface MenuItem {
  target: MenuTarget;
  /** A German text, or a key of the music texts. */
  label: string;
  isKey?: true;
  /** Colours the tiles of the top menu. */
  group?: "collection" | "music" | "data" | "settings" | "help";
}

interface AdministrationMenu {
  /** A key of the music texts. */
  title: string;
  /**
   * Where the way back leads from this menu. For menu pages this counts, not the list in which
   * they appear, so both must be kept in step when a menu moves.
   */
  parent: AppPageId;
  items: readonly MenuItem[];
}

/**
 * The tree behind back navigation, breadcrumbs and page titles. A page that is no menu has no
 * parent written down: it follows from the menu that lists it, so moving an item also moves its
 * way back. The chain of parents has to end at "home", because the breadcrumb walks it until it
 * gets there.
 */
export const administrationMenus1500: Readonly<Record<MenuPageId, AdministrationMenu>> = {
  menu: {
    title: "startManagement",
    parent: "home",
    items: [
      { target: "menu-collection", label: "adminCollection", isKey: true, group: "collection" },
      { target: "music", label: "musicManagement", isKey: true, group: "music" },
      { target: "menu-data", label: "adminData", isKey: true, group: "data" },
      { target: "settings", label: "adminSettings", isKey: true, group: "settings" },
      { target: "menu-help", label: "adminHelp", isKey: true, group: "help" },
    ],
  },
  "menu-collection": {
    title: "adminCollection",
    parent: "menu",
    items: [
      { target: "collection", label: "Sammlung durchsuchen" },
      { target: "add", label: "Medium hinzufügen" },
      { target: "media-overview", label: "mediaOverview", isKey: true },
      { target: "menu-discogs", label: "adminDiscogs", isKey: true },
      { target: "statistics", label: "Statistik" },
      { target: "print", label: "Druckliste" },
    ],
  },
  "menu-discogs": {
    title: "adminDiscogs",
    parent: "menu-collection",
    items: [
      { target: "discogs-online", label: "Discogs online nachladen" },
      { target: "catalog", label: "Discogs-Katalog" },
    ],
  },
  "menu-data": {
    title: "adminData",
    parent: "menu",
    items: [
      { target: "backup", label: "Sicherung und Rücksicherung" },
      { target: "menu-import-export", label: "adminImportExport", isKey: true },
      { target: "menu-transfer", label: "adminTransfer", isKey: true },
      { target: "paths1950", label: "Datenpfade & Musikquellen" },
    ],
  },
  "menu-import-export": {
    title: "adminImportExport",
    parent: "menu-data",
    items: [
      { target: "import1010", label: "Daten importieren" },
      { target: "export", label: "Auswahl exportieren" },
    ],
  },
  "menu-transfer": {
    title: "adminTransfer",
    parent: "menu-data",
    items: [
      { target: "sync", label: "OneDrive – Abgleich und Backup" },
      { target: "exchange1020", label: "KF ↔ DI-Z / WLAN" },
    ],
  },
  settings: {
    title: "adminSettings",
    parent: "menu",
    items: [
      { target: "appearance", label: "Sprache und Darstellung" },
      { target: "media1200", label: "Medienarten ein- und ausblenden" },
      { target: "voice", label: "Spracheingabe und Ansage" },
      { target: "service", label: "Zählerstände für MC / TB" },
      { target: "menu-system", label: "adminSystem", isKey: true },
      { target: "advertisement1950", label: "Eigene Werbung" },
    ],
  },
  "menu-system": {
    title: "adminSystem",
    parent: "settings",
    items: [{ target: "update1020", label: "Programmupdate" }],
  },
  "menu-help": {
    title: "adminHelp",
    parent: "menu",
    items: [
      { target: "help", label: "Handbücher und Hilfe" },
      { target: "history1010", label: "Entwicklungshistorie" },
      { target: "about", label: "Über Klangfach" },
      { target: "crest", label: "Wappen-Info" },
    ],
  },
};

export function isMenuPage(page: AppPageId): page is MenuPageId {
  // Only the record's own keys count, so the table itself decides what is a menu, and the type
  // guard allows it to be indexed afterwards.
  return Object.hasOwn(administrationMenus1500, page);
}

/** Where "Zurück" leads. */
export function parentPage(page: AppPageId): AppPageId {
  // The start page is its own parent, so a walk upwards has to stop there by itself. The player
  // stands in no menu and would otherwise lead back to "menu".
  if (page === "home" || page === "player") return "home";
  if (isMenuPage(page)) return administrationMenus1500[page].parent;
  // A page that no menu lists, such as "radio1980", goes back to the top menu.
  return menuOf(page) ?? "menu";
}

/** The titles on the way from the start page to this one. */
export function breadcrumbFor(
  page: AppPageId,
  language: string,
  translateText: (german: string) => string,
): string[] {
  // The player lies directly below the start page and has no menu entry to take a title from, so
  // the walk below would return an empty list.
  if (page === "player") return [translateKey(language, "startPlayer")];
  const titles: string[] = [];
  // Walks from the page upwards and puts each title in front. "update1020" passes "menu-system",
  // "settings" and "menu", which gives the titles of "menu", "settings" and "menu-system", then
  // "Programmupdate". For "home" the list stays empty.
  for (let place: AppPageId = page; place !== "home"; place = parentPage(place)) {
    const title = titleOf(place, language, translateText);
    // A page without a title is left out but its parents are not: "radio1980" yields only the
    // title of "menu".
    if (title !== undefined) titles.unshift(title);
  }
  return titles;
}

export function menuItemLabel(
  { label, isKey }: MenuItem,
  language: string,
  translateText: (german: string) => string,
): string {
  return isKey ? translateKey(language, label) : translateText(label);
}

/** The name under which the menus list a page; the radio stands in none of them. */
function titleOf(
  page: AppPageId,
  language: string,
  translateText: (german: string) => string,
): string | undefined {
  // A menu is named by its own title, not by the label of the item that opens it; both use the
  // same key at present and should change together.
  if (isMenuPage(page)) return translateKey(language, administrationMenus1500[page].title);
  const menu = menuOf(page);
  const item = menu && administrationMenus1500[menu].items.find(({ target }) => target === page);
  return item && menuItemLabel(item, language, translateText);
}

/**
 * Finds the menu that lists a page by searching the table in the order it is written. Should a
 * page stand in two menus, the first one decides both its way back and its title.
 */
function menuOf(page: AppPageId): MenuPageId | undefined {
  const menus = Object.keys(administrationMenus1500) as MenuPageId[];
  return menus.find((menu) => administrationMenus1500[menu].items.some(({ target }) => target === page));
}
