import { createPrintableTarget, type PrintableTarget } from './printable-target';

/** As many as anybody has with them. */
const MOST_AT_HAND = 12;

/** The sheets that may hang on the frame, the one printed last first. */
export function sheetsAtHand(printed: readonly PrintableTarget[]): PrintableTarget[] {
  const sheets = new Map<string, PrintableTarget>();
  for (let i = printed.length - 1; i >= 0 && sheets.size < MOST_AT_HAND; i -= 1) {
    const sheet = printed[i]!;
    if (!sheets.has(sheet.targetId)) sheets.set(sheet.targetId, createPrintableTarget(sheet));
  }
  return [...sheets.values()];
}
