export const root: string;
export function findChromium(): Promise<string | undefined>;
