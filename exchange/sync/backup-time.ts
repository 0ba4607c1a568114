/** When a backup in the shared folder was made, as its name tells; any other name as it is. */
export function backupTime(name: string, locale: string): string {
  const [, year, month, day, hours, minutes, seconds] =
    /^kf-backup-(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)\d{3}-/.exec(name) ?? [];
  const time = new Date(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}Z`);
  return Number.isNaN(time.getTime()) ? name : time.toLocaleString(locale);
}
