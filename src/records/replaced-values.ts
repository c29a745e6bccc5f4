/*
 * Puts into sentences what an owner lost and kept when two phones changed one record. The table of
 * words decides which members can be named, in which order and with which unit, and the field
 * names of the record's kind link those members to the contested fields. Both versions are
 * compared member by member, and a general sentence steps in where a contested change has no words
 * here. An empty result means that no contested field differs between the two.
 */
import { changedFields } from '../document/items/fields';
import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../document/items/kinds';
import type { DocumentSettings } from '../document/local-data';
import { isSameContent } from '../shared/same-content';
import { listOf, membersOf, textOf } from '../shared/stored-values';
import { distanceText, temperatureText, velocityText } from '../shared/units';
import { specificationName } from './catalog/facts';
import { fieldsOfKind } from './record-fields';

type Say = (value: number, settings: DocumentSettings) => string;

/**
 * Joined by a no-break space, so that a number and its unit stay on one line.
 */
const unit =
  (name: string): Say =>
  (value) =>
    `${value}\u00a0${name}`;
const quoted: Say = (value) => `“${value}”`;
/**
 * Whatever isn't 'mil' is said as MOA, an unknown unit included.
 */
const clickUnit: Say = (value) => (textOf(value) === 'mil' ? 'MRAD' : 'MOA');

/** What people call the values of a record, and how they say them. The others follow from these. */
const WORDS: Readonly<Record<string, readonly [name: string, say?: Say]>> = {
  name: ['Name', quoted],
  make: ['Make'],
  model: ['Model'],
  caliber: ['Caliber'],
  barrelLengthMm: ['Barrel length', unit('mm')],
  twistInches: ['Twist', unit('in')],
  twistDirection: ['Twist direction'],
  sightHeightMm: ['Sight height', unit('mm')],
  zeroDistanceM: ['Zero', distanceText],
  scope: ['Scope'],
  clickUnit: ['Click unit', clickUnit],
  clickValue: ['Click value'],
  cartridge: ['Cartridge'],
  bullet: ['Bullet'],
  bulletWeightGrains: ['Bullet weight', unit('gr')],
  bulletLengthInches: ['Bullet length', unit('in')],
  bulletDiameterInches: ['Bullet diameter', unit('in')],
  bcG7: ['Working G7 BC'],
  publishedBcG7: ['Published G7 BC'],
  muzzleVelocityFps: ['Muzzle velocity', velocityText],
  muzzleVelocityTemperatureC: ['Velocity temperature', temperatureText],
  powder: ['Powder'],
  powderChargeGrains: ['Charge', unit('gr')],
  primer: ['Primer'],
  brass: ['Brass'],
  manufacturer: ['Manufacturer'],
  partNumber: ['Part number'],
  values: ['Specifications', (values) => listOf(values).map(specification).join(', ')],
  category: ['Type'],
  makeModel: ['Make / model'],
  serialNumber: ['Serial number'],
  title: ['Setting'],
  value: ['Value'],
  unit: ['Unit'],
  recordedAt: ['Recorded'],
  notes: ['Notes', quoted],
};

function specification(stored: unknown): string {
  const { label, fieldKey, value, unit } = membersOf(stored);
  // Missing parts are dropped before joining, so that a specification without a unit leaves no
  // stray space at its end.
  return [specificationName({ label, fieldKey, unit }), value, unit].map(textOf).filter(Boolean).join(' ');
}

/** What two phones changed in the same fields, with the value that counts and the one that gave way to it. */
export function replacedValues(
  kind: PersonalItemKind,
  replaced: PersonalRecord,
  kept: PersonalRecord,
  contested: ReadonlySet<string>,
  settings: DocumentSettings,
): string[] {
  const fields = fieldsOfKind(kind) ?? {};
  const [before, now] = [membersOf(replaced), membersOf(kept)];
  const values = Object.entries(WORDS).flatMap(([member, [name, say = textOf]]) => {
    // A member may be contested under another name, which fields gives; without an entry there it
    // goes by its own. Being contested isn't enough: where both versions hold the same content,
    // nothing was replaced.
    const isReplaced =
      contested.has(textOf(fields[member] ?? member)) && !isSameContent(before[member], now[member]);
    if (!isReplaced) return [];
    // Empty values are caught before say, which would otherwise put a unit behind nothing. A twist
    // of 8 kept over 10 reads "Twist: 8 in now stands in place of 10 in."
    const said = (value: unknown) => (textOf(value) === '' ? 'nothing' : say(value as number, settings));
    return `${name}: ${said(now[member])} now stands in place of ${said(before[member])}.`;
  });
  // Looks at all changed fields, also those that WORDS has no name for. Without any change every
  // holds, and there is nothing to tell.
  const isSame = [...changedFields(fields, replaced, kept)].every((field) => !contested.has(field));
  if (isSame) return [];
  // Reached when a contested field did change but none of its members is in WORDS. Without this
  // sentence the owner wouldn't hear of the change.
  const what = values.length > 0 ? values : ['The later change counts. Look through it in MY WORKSPACE.'];
  return [`“${personalItemLabel(kind, now)}” was changed on two phones. ${what.join(' ')}`];
}
