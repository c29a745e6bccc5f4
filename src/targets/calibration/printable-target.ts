import { immutableSnapshot } from '../../shared/record-integrity';
import { numberOr } from '../../shared/stored-values';
import { getTargetPageSpec, type TargetPaperSize } from '../page-specs';

export const PRINTABLE_TARGET_MODES = ['zero-group', 'scope-tracking', 'trajectory-validation'] as const;
export type PrintableTargetMode = (typeof PRINTABLE_TARGET_MODES)[number];

/** What the shooter wants to read on the sheet; none of it is part of its identity. */
export interface PrintableTargetContext {
  readonly profileLabel?: string;
  readonly loadLabel?: string;
  readonly distanceLabel?: string;
  /** The same exactly, for whoever measures there what the turret moves. */
  readonly distanceM?: number;
}

/** One sheet that is printed, shot, photographed and measured. */
export interface PrintableTarget {
  readonly targetId: string;
  readonly mode: PrintableTargetMode;
  readonly paperSize: TargetPaperSize;
  readonly context?: PrintableTargetContext;
}

export type PrintableTargetInput = Omit<PrintableTarget, 'targetId'> & { readonly targetId?: string | null };

/** At least 0, below 1. */
export type RandomFraction = () => number;

export const PRINTABLE_TARGET_ID_PATTERN = /^QNT-[0-9A-Z]{12}$/;
const ID_CHARACTERS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ';
const ID_LENGTH = 12;
export const LONGEST_LABEL = 96;

const LABELS: [name: Exclude<keyof PrintableTargetContext, 'distanceM'>, title: string][] = [
  ['profileLabel', 'Profile label'],
  ['loadLabel', 'Load label'],
  ['distanceLabel', 'Distance label'],
];

export function assertPrintableTargetMode(mode: string): asserts mode is PrintableTargetMode {
  if (PRINTABLE_TARGET_MODES.some((known) => known === mode)) return;
  throw new Error(`Unsupported printable target mode: ${mode}`);
}

export function assertPrintableTargetId(targetId: string): void {
  if (PRINTABLE_TARGET_ID_PATTERN.test(targetId)) return;
  throw new Error('Printable target ID must use the non-personal QNT-XXXXXXXXXXXX format.');
}

export function createRandomPrintableTargetId(random: RandomFraction = Math.random): string {
  let id = 'QNT-';
  for (let drawn = 0; drawn < ID_LENGTH; drawn += 1) {
    const fraction = random();
    if (!(fraction >= 0 && fraction < 1)) {
      throw new Error(
        'Target ID random source must return a finite value from 0 (inclusive) to 1 (exclusive). ',
      );
    }
    id += ID_CHARACTERS[Math.floor(fraction * ID_CHARACTERS.length)];
  }
  return id;
}

function normalizeLabel(value: unknown, title: string): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error(`${title} must be plain text.`);
  const label = value.trim().replace(/\s+/g, ' ');
  if (label.length > LONGEST_LABEL) throw new Error(`${title} must be ${LONGEST_LABEL} characters or fewer.`);
  if (hasControlCharacter(label)) throw new Error(`${title} cannot contain control characters.`);
  return label;
}

export const hasControlCharacter = (text: string) =>
  [...text].some((character) => character < ' ' || character === '\u007f');

/** What says something; undefined when nothing does. */
export function normalizePrintableTargetContext(
  context?: PrintableTargetContext | null,
): PrintableTargetContext | undefined {
  const labels = LABELS.map(([name, title]) => [name, normalizeLabel(context?.[name], title)] as const);
  const distanceM = numberOr(context?.distanceM, 0);
  const present = [...labels, ['distanceM', distanceM > 0 && distanceM] as const].filter(([, said]) => said);
  return present.length > 0 ? immutableSnapshot(Object.fromEntries(present)) : undefined;
}

/** A sheet with a new random id, or with the one given; its own result comes back equal. */
export function createPrintableTarget(input: PrintableTargetInput, random?: RandomFraction): PrintableTarget {
  const { mode, paperSize } = input;
  assertPrintableTargetMode(mode);
  getTargetPageSpec(paperSize);
  const targetId = input.targetId ?? createRandomPrintableTargetId(random);
  assertPrintableTargetId(targetId);
  const context = normalizePrintableTargetContext(input.context);
  return immutableSnapshot({ targetId, mode, paperSize, ...(context && { context }) });
}
