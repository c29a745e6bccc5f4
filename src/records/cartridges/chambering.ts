/*
 * Brings chambering names into one form, and judges by it whether a load's cartridge is what a
 * rifle is chambered for. A name runs through the ordered spelling steps, is trimmed, and is then
 * looked up whole among the other names. Only equal results are compatible: “7.62x51” and “.308
 * Winchester” count as different here, since neither the steps nor the table join them.
 */
import type { RifleProfile } from '../record-types';

export interface ChamberingCompatibility {
  status: 'unknown' | 'compatible' | 'incompatible';
  /** False also while it can't be told. */
  compatible: boolean;
  rifleChambering: string;
  candidateChambering: string;
  normalizedRifleChambering: string;
  normalizedCandidateChambering: string;
  warnings: string[];
}

/** How the spellings of one chambering are made alike. Each step counts on the ones before it. */
const SPELLING_STEPS: readonly [written: RegExp, compared: string][] = [
  [/(\d),(?=\d)/g, '$1.'],
  [/×/g, 'x'],
  [/\b(?:caliber|calibre|chambering|cartridge)\b/g, ' '],
  [/\bmillimet(?:er|re)s?\b/g, 'mm'],
  [/(\d)\s+mm\b/g, '$1mm'],
  [/\bwinchester\b/g, 'win'],
  [/\bremington\b/g, 'rem'],
  [/\bmagnum\b/g, 'mag'],
  [/(^|\s)\.(?=\d)/g, '$1'],
  [/\s*x\s*/g, 'x'],
  [/[_/]+/g, ' '],
  [/\s*-\s*/g, '-'],
  [/\s+/g, ' '],
];

/**
 * Matched against the whole text after all steps: “6.5 mm Creedmoor” arrives as “6.5mm creedmoor”
 * and leaves as “6.5 creedmoor”.
 */
const OTHER_NAMES: ReadonlyMap<string, string> = new Map([
  ['6.5 cm', '6.5 creedmoor'],
  ['6.5mm creedmoor', '6.5 creedmoor'],
  ['22 long rifle', '22 lr'],
  ['22 win mag', '22 wmr'],
  ['22 win mag rimfire', '22 wmr'],
  ['22 winchester magnum rimfire', '22 wmr'],
  ['30 06', '30-06 springfield'],
  ['30 06 springfield', '30-06 springfield'],
]);

/** The form in which two chambering names are compared. */
export function normalizeChambering(name: string | undefined): string {
  // The signs go first, as NFKD would spell ™ out as “TM”. It also makes full-width digits and
  // no-break spaces plain, and the steps match lower case only.
  let text = (name ?? '').replace(/[™®©]/g, '').normalize('NFKD').toLowerCase();
  for (const [written, compared] of SPELLING_STEPS) text = text.replace(written, compared);
  // A dropped word such as “cartridge” leaves a space at the end, with which the table wouldn't
  // find the name.
  text = text.trim();
  return OTHER_NAMES.get(text) ?? text;
}

export function inheritedRifleChambering(rifle: Pick<RifleProfile, 'caliber'> | string | undefined): string {
  return (typeof rifle === 'string' ? rifle : (rifle?.caliber ?? '')).trim();
}

export function assessChamberingCompatibility(
  chambering: string | undefined,
  cartridge: string | undefined,
): ChamberingCompatibility {
  const rifleChambering = (chambering ?? '').trim();
  const candidateChambering = (cartridge ?? '').trim();
  const names = {
    rifleChambering,
    candidateChambering,
    normalizedRifleChambering: normalizeChambering(rifleChambering),
    normalizedCandidateChambering: normalizeChambering(candidateChambering),
  };
  // Comes before the comparison: two blank names would be equal, and pass for compatible.
  if (!names.normalizedRifleChambering || !names.normalizedCandidateChambering) {
    const warning =
      'Compatibility cannot be verified until both rifle chambering and load cartridge are recorded.';
    return { status: 'unknown', compatible: false, ...names, warnings: [warning] };
  }
  if (names.normalizedRifleChambering === names.normalizedCandidateChambering) {
    return { status: 'compatible', compatible: true, ...names, warnings: [] };
  }
  const warning = `Load cartridge ${candidateChambering} does not match rifle chambering ${rifleChambering}. Select the correct rifle/load pair before calculation.`;
  return { status: 'incompatible', compatible: false, ...names, warnings: [warning] };
}
