/*
 * Checks when a planned sheet can be printed again, how a lost link is repaired and how labels are
 * cut to size. One bundle made at the top serves as the valid starting point, and the table
 * damages its snapshot or its list of printed links case by case. The later tests follow the
 * repair through to the stored list and the labels through to a new sheet.
 */
import { expect, test } from 'vitest';
import { printableTargetTemplateIdentity } from '../../targets/calibration/template';
import type { TargetLink } from '../../targets/photos/target-link';
import type { PlannedTargetSnapshot } from '../ledger/ledger-types';
import {
  appendPlannedTargetLinkRepair,
  type PlannedTargetOutput,
  replacementReason,
  resolvePlannedTargetOutput,
} from './planned-output';
import { createPlannedTargetBundle } from './planned-target';
import { plannedDistanceLabel, targetLabels } from './target-labels';

const { target, snapshot, link } = createPlannedTargetBundle({
  mode: 'trajectory-validation',
  paperSize: 'a4',
  context: { profileLabel: 'Rifle', distanceLabel: '300 m' },
});

/**
 * The values are unknown on purpose, so that cases can hold what the snapshot type forbids, such
 * as a missing id.
 */
type Changes = Partial<Record<keyof PlannedTargetSnapshot, unknown>>;
/**
 * Takes the identity of the same target under version 1.0, which gives a consistent snapshot of an
 * earlier template.
 */
const { templateChecksum, qrPayload } = printableTargetTemplateIdentity(target, '1.0');
const legacy = { templateVersion: '1.0', templateChecksum, qrPayload };

// Some cases also fix the order of the checks. In the first, the right link is found behind one
// with another mode. In "texts lost" the mode is invalid too, but the incomplete texts are
// reported first and both fields are named.
test.each<
  [name: string, changes: Changes, printed: TargetLink[], outcome: object & Partial<PlannedTargetOutput>]
>([
  ['as it was', {}, [{ ...link, mode: 'zero-group' }, link], { status: 'ready', link }],
  [
    'labels in another order',
    { context: { distanceLabel: '300 m', profileLabel: 'Rifle' } },
    [link],
    { status: 'ready' },
  ],
  ['of the earlier version', legacy, [{ ...link, ...legacy }], { status: 'ready' }],
  ['no link', {}, [], { status: 'repair_required', mismatchedFields: ['retainedLink'] }],
  [
    'another link',
    {},
    [{ ...link, paperSize: 'a3' }],
    { status: 'repair_required', mismatchedFields: ['paperSize'], repairLink: link },
  ],
  [
    'texts lost',
    { templateChecksum: '', qrPayload: ` ${link.qrPayload}`, mode: 'none' },
    [link],
    { reason: 'incomplete_snapshot', mismatchedFields: ['templateChecksum', 'qrPayload'] },
  ],
  ['no id', { targetId: undefined }, [link], { reason: 'invalid_snapshot' }],
  ['labels out of form', { context: { loadLabel: 'My  load' } }, [link], { reason: 'invalid_snapshot' }],
  [
    'an unknown version',
    { templateVersion: '2.0' },
    [link],
    { reason: 'renderer_unavailable', message: 'Unsupported printable target template version: 2.0.' },
  ],
  [
    'another drawing',
    { templateChecksum: 'AAAAAAA' },
    [link],
    { reason: 'renderer_unavailable', mismatchedFields: ['templateChecksum'] },
  ],
])('printing again, %s', (_, changes, printed, outcome) => {
  // The cast is needed because the changes may break the type, as stored data can.
  const changed = { ...snapshot, ...changes } as PlannedTargetSnapshot;
  // Compares just the fields named in the outcome, so a case can leave out the target and the
  // messages.
  expect(resolvePlannedTargetOutput(changed, printed)).toMatchObject(outcome);
});

test('a repaired link joins those that contradict it, once', () => {
  const conflicting = { ...link, paperSize: 'a3' as const };
  const output = resolvePlannedTargetOutput(snapshot, [conflicting]);
  // Narrows the union for the compiler, and fails with the actual status if the output is another
  // one.
  if (output.status !== 'repair_required') throw new Error(output.status);
  const repaired = appendPlannedTargetLinkRepair({ printedTargets: [conflicting] }, output);
  // The conflicting link keeps its place and the plan's own is added after it.
  expect(repaired.printedTargets).toEqual([conflicting, link]);
  // A second repair with the same output must not add the link again.
  expect(appendPlannedTargetLinkRepair(repaired, output)).toEqual(repaired);
});

test('a plan without sheets says so', () => {
  const output = resolvePlannedTargetOutput(null, []);
  if (output.status !== 'replacement_required') throw new Error(output.status);
  expect(replacementReason(output)).toBe('This historical Range Day has no printable-target snapshot.');
});

test('names are cut to what fits on the sheet', () => {
  // Five times 17 characters and ten digits make 95. The emoji takes two more code units, so it
  // has to go as a whole and never by half.
  const long = `${'A very long name '.repeat(5)}0123456789🎯`;
  // The control characters between the words become a single space. The distance is 300 / 0.9144 =
  // 328.08, shown as 328.1 yd.
  const labels = targetLabels({ name: long }, { name: 'Two\u0000\tlines' }, plannedDistanceLabel(300, 'yd'));
  expect(labels).toEqual({
    profileLabel: long.slice(0, 95),
    loadLabel: 'Two lines',
    distanceLabel: '328.1 yd (300 m)',
  });
  // Labels that have been cut must pass into a sheet unchanged, or the sheet would not match its
  // own plan.
  expect(createPlannedTargetBundle({ ...target, context: labels }).target.context).toEqual(labels);
});
