import {
  ArrowLeftRight,
  BarChart3,
  BookOpenText,
  CassetteTape,
  ChevronRight,
  CirclePlus,
  CloudUpload,
  Disc3,
  Download,
  Eye,
  FileDown,
  FileUp,
  Folders,
  Gauge,
  HardDriveDownload,
  History,
  Info,
  LibraryBig,
  LifeBuoy,
  ListMusic,
  type LucideIcon,
  Megaphone,
  Mic,
  MonitorCog,
  Music,
  Palette,
  Printer,
  RefreshCw,
  Search,
  Settings,
  Shield,
  Table2,
  Wifi,
} from "lucide-react";
import type { CSSProperties } from "react";
import { translateKey } from "../../../texts/translate";
import { useRoot, useRootState } from "../root/context";
import { administrationMenus1500, type MenuPageId, type MenuTarget, menuItemLabel } from "../root/navigation";
import { isOccupied } from "../root/types";
import { contentsOf } from "./page-contents";
import "./administration-menu.css";

const icons: Partial<Record<MenuTarget, LucideIcon>> = {
  "menu-collection": LibraryBig,
  music: Music,
  "menu-data": Shield,
  settings: Settings,
  "menu-help": LifeBuoy,
  collection: Search,
  add: CirclePlus,
  "media-overview": Table2,
  "menu-discogs": Disc3,
  statistics: BarChart3,
  print: Printer,
  "discogs-online": Download,
  catalog: ListMusic,
  backup: HardDriveDownload,
  "menu-import-export": ArrowLeftRight,
  "menu-transfer": RefreshCw,
  paths1950: Folders,
  import1010: FileDown,
  export: FileUp,
  sync: CloudUpload,
  exchange1020: Wifi,
  appearance: Palette,
  media1200: Eye,
  voice: Mic,
  service: CassetteTape,
  "menu-system": MonitorCog,
  advertisement1950: Megaphone,
  update1020: Gauge,
  help: BookOpenText,
  history1010: History,
  about: Info,
  crest: Shield,
};

export function AdministrationMenu1500({ page }: { page: MenuPageId }) {
  const root = useRoot();
  const { language, translateText, navigateTo, editor, state } = root;
  const occupied = useRootState(isOccupied);
  const { title, items } = administrationMenus1500[page];

  function choose(target: MenuTarget): void {
    if (target === "add") editor.openEditor();
    else if (target === "crest") state.set({ crestDialog: true });
    else navigateTo(target);
  }

  return (
    <section
      className="administration-menu"
      aria-label={translateKey(language(), title)}
      data-menu-page={page}
      style={{ "--menu-count": items.length } as CSSProperties}
    >
      {items.map((item) => {
        const Icon = icons[item.target] ?? Disc3;
        return (
          <button
            data-field-id1988="3946"
            data-field-key1988={item.target}
            key={item.target}
            type="button"
            className="tile"
            data-menu-target={item.target}
            data-menu-group={item.group}
            disabled={occupied}
            onClick={() => choose(item.target)}
          >
            <Icon aria-hidden />
            <span data-contents={contentsOf(item.target, root)}>
              {menuItemLabel(item, language(), translateText)}
            </span>
            <ChevronRight className="chevron" aria-hidden />
          </button>
        );
      })}
    </section>
  );
}
