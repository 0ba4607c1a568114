import type { ReactNode } from "react";
import { DiscogsOnlinePage } from "../../../catalogue/discogs/online-page";
import { BackupPage } from "../../../exchange/backup-page";
import { ExchangePage } from "../../../exchange/lan/exchange-page";
import { CloudPage } from "../../../exchange/sync/cloud-page";
import { RadioPage } from "../../../extras/radio/radio-panel";
import { AdvertisementPage } from "../../../extras/spectrum/advertisement-page";
import { CataloguePage } from "../../collection/releases/catalogue-page";
import { CollectionPage } from "../../collection/search/collection-page";
import { StatisticsPage } from "../../collection/statistics/statistics-page";
import { ImportPage } from "../../lists/import/import-page";
import { PrintPage } from "../../lists/print/print-page";
import { MediaOverviewPage } from "../../player/overview/overview-page";
import { DataPathsPage } from "../../player/sources/data-paths-page";
import { AboutPage } from "../help/about-page";
import { HelpPage } from "../help/help-page";
import { HistoryPage } from "../help/history-page";
import { type AppPageId, isMenuPage, type MenuPageId } from "../root/navigation";
import { AppearancePage } from "../settings/appearance-page";
import { CountersPage } from "../settings/counters-page";
import { MediaKindsPage } from "../settings/media-kinds-panel";
import { VoicePage } from "../settings/voice-page";
import { UpdatePage } from "../updates/update-page";
import { AdministrationMenu1500 } from "./administration-menu";
import { StartPage } from "./start-page";

const pages: Record<Exclude<AppPageId, MenuPageId>, () => ReactNode> = {
  home: StartPage,
  // Both are faces of the music page, which the shell keeps mounted.
  player: () => null,
  music: () => null,
  collection: CollectionPage,
  export: CollectionPage,
  catalog: CataloguePage,
  "discogs-online": DiscogsOnlinePage,
  "media-overview": MediaOverviewPage,
  statistics: StatisticsPage,
  print: PrintPage,
  appearance: AppearancePage,
  media1200: MediaKindsPage,
  voice: VoicePage,
  service: CountersPage,
  backup: BackupPage,
  sync: CloudPage,
  exchange1020: ExchangePage,
  import1010: ImportPage,
  paths1950: DataPathsPage,
  advertisement1950: AdvertisementPage,
  radio1980: RadioPage,
  update1020: UpdatePage,
  help: HelpPage,
  history1010: HistoryPage,
  about: AboutPage,
};

export function PageContent({ page }: { page: AppPageId }) {
  if (isMenuPage(page)) return <AdministrationMenu1500 page={page} />;
  const Page = pages[page];
  return <Page />;
}
