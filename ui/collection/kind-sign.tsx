import { BookOpen, CassetteTape, Disc3, Film, type LucideIcon, Voicemail } from "lucide-react";
import type { MediaKind } from "../../records/kinds";

/** Two reels on a line are a tape; records and discs look alike. */
const signs: Partial<Record<MediaKind, LucideIcon>> = {
  VC: Film,
  MC: CassetteTape,
  TB: Voicemail,
  Buch: BookOpen,
};

/** Stands for a medium where it has no picture. */
export function KindSign({ kind, className }: { kind: MediaKind; className?: string }) {
  const Sign = signs[kind] ?? Disc3;
  return <Sign className={className} aria-hidden />;
}
