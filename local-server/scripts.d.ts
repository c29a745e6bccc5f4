/**
 * Gives TypeScript the types of a plain JavaScript module, whichever folder imports it.
 */
declare module '*/scripts/tools.mjs' {
  export function findChromium(): Promise<string | undefined>;
  export function phoneBundle(): string;
  export const root: string;
}
