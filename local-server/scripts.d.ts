declare module '*/scripts/tools.mjs' {
  export function findChromium(): Promise<string | undefined>;
  export const root: string;
}
