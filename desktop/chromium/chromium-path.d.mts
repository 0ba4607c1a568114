export function chromiumPath(): string | undefined;
export function headlessChromiumPath(): string | undefined;
