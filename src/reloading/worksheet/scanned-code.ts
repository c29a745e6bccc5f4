import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import { readText } from '../reading';
import { uniqueReloadWorksheetTemplates } from './revisions';
import type { ReloadWorksheetTemplate } from './template';

const WHOLE_CODE = /QNR1\|[0-9A-Z]{7}\|[0-9A-Z]+/;
/** The checksum alone: it stands for the id and the revision. */
const SHORT_CODE = /[0-9A-Z]{7}/;

/** The revision whose printed code was read; null when none or more than one has it: a form is never guessed. */
export function resolveReloadWorksheetFromQr(
  current: unknown,
  history: readonly unknown[],
  scanned: unknown,
): ReloadWorksheetTemplate | null {
  const text = readText(scanned).toUpperCase();
  const [code] = WHOLE_CODE.exec(text) ?? SHORT_CODE.exec(text) ?? [];
  if (!code) return null;
  const matches = uniqueReloadWorksheetTemplates(current, history).filter((template) => {
    const payload = printedCode(template);
    return payload === code || payload?.split('|')[1] === code;
  });
  return matches.length === 1 ? matches[0]! : null;
}

/** Null for a revision that can't have been printed, because no code can name it. */
function printedCode({ id, revision }: ReloadWorksheetTemplate): string | null {
  try {
    return compactTemplatePayload(id, revision);
  } catch {
    return null;
  }
}
