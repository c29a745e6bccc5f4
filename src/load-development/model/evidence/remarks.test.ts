/*
 * Checks which written words reach whoever loads a charge, and which charge they are told of. Two
 * ladders in one plan are shared; around them the tests set up runs, boxes, left-out shots, range
 * sheets or later revisions, and read them back through `remarksOn` or `notedOfCharges`. The
 * expected lists also fix the order, from the heaviest charge down, and whether a note is of a
 * weaker one.
 */
import { expect, test } from 'vitest';
import type { EvidenceEnvelope } from '../records/evidence-types';
import type { FixedRecipe } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../testing/plan-fixture';
import { typedShot } from '../testing/shot-fixture';
import { exclusionOf } from '../testing/shot-step';
import { createDevelopmentEvidenceEnvelope } from './envelope';
import { notedOfCharges, remarksOn, remarkText } from './remarks';
import { TAKEN_BACK } from './taken-back';

const later = { id: 'step-2', testDefinitionVersionId: 'test-2', name: 'Confirmation' };
/**
 * The second ladder starts at 42.30 where the first ends at 42.3: one charge typed in two ways,
 * which must be matched by its amount.
 */
const ready = createReadyPlan([ladder(['41', '41.7', '42.3']), ladder(['42.30', '42.4'], later)]);
const { revision } = ready;
const [first, confirmation] = revision.steps;

/** A run with notes of its test points, by their place. */
function noted(notes: Readonly<Record<number, string>>): DevelopmentRun {
  const run = createRun(ready);
  return { ...run, results: run.results.map((result, i) => ({ ...result, notes: notes[i] ?? '' })) };
}

test('whatever was written of a charge, or of a weaker one, goes with it wherever it is loaded', () => {
  const runs = [noted({ 1: 'Scale was off', 2: 'HEAVY BOLT LIFT, pierced primer' })];
  const records = { revisions: [revision], runs, developmentBatches: [], dispositions: [], evidence: [] };
  const scale = { of: '41.7 gr Kestrel N 150', notes: ['Scale was off'], isWeaker: false };
  const bolt = { of: '42.3 gr Kestrel N 150', notes: ['HEAVY BOLT LIFT, pierced primer'], isWeaker: false };
  const weaker = { isWeaker: true };
  const at = (place: number) => remarksOn(revision, first!, [first!.testPoints[place]!.id], records);
  // With 41 chosen, 41.7 and 42.3 are both more powder, so their notes stay silent. With 42.3
  // chosen, its own note comes first, then that of 41.7 as a weaker one.
  expect([at(0), at(1), at(2)]).toEqual([[], [scale], [bolt, { ...scale, ...weaker }]]);
  expect(remarkText(bolt)).toBe('At 42.3 gr Kestrel N 150 you wrote: “HEAVY BOLT LIFT, pierced primer”');
  const again = (place: number) =>
    remarksOn(revision, confirmation!, [confirmation!.testPoints[place]!.id], records);
  // The run belongs to the first step, so these are found by charge alone. 42.30 equals 42.3, so
  // the bolt note is of the same charge; 42.4 is more than both.
  expect([again(0), again(1)]).toEqual([
    [bolt, { ...scale, ...weaker }],
    [
      { ...bolt, ...weaker },
      { ...scale, ...weaker },
    ],
  ]);
  // The copy keeps its plan but has another id, which no run names. Whatever is told comes over
  // from the first revision, and only if both powders pass for one.
  const withPowder = (powder: Partial<FixedRecipe>) => {
    const other = { ...revision, id: 'other', fixedRecipe: { ...revision.fixedRecipe, ...powder } };
    return remarksOn(other, first!, ['point-3'], { ...records, revisions: [other, revision] });
  };
  expect(withPowder({ powderName: 'N 160' })).toEqual([]);
  // A blank maker, even with a blank name, doesn't rule out that the powder is the same.
  for (const same of [{ powderManufacturer: '' }, { powderManufacturer: '', powderName: '' }]) {
    expect(withPowder(same)).toEqual(at(2));
  }
});

test('what was written of rounds that held another charge is told of that', () => {
  const run = noted({ 1: 'Heavy bolt lift' });
  const results = run.results.map((result, i) => (i === 1 ? { ...result, heldGrains: 42 } : result));
  const runs = [{ ...run, results }];
  const box = createDevelopmentReloadBatches({ revision, run })[1]!;
  const ofBox = 'Scale drifted';
  const developmentBatches = [
    confirmDevelopmentReloadBatch({ batch: box, actualRoundsLoaded: 5, notes: ofBox }),
  ];
  const records = { revisions: [revision], runs, developmentBatches, dispositions: [], evidence: [] };
  const of = '42 gr Kestrel N 150';
  const at = (place: number) => remarksOn(revision, first!, [first!.testPoints[place]!.id], records);
  // The rounds planned with 41.7 gr held 42, which is more than 41: the first point hears nothing.
  // The second is their own point and gets the box's note before that of the range. For the third,
  // 42 is weaker than 42.3, and the box's note stays out because boxes are read only for chosen
  // points.
  expect([at(0), at(1), at(2)]).toEqual([
    [],
    [{ of, notes: [ofBox, 'Heavy bolt lift'], isWeaker: false }],
    [{ of, notes: ['Heavy bolt lift'], isWeaker: true }],
  ]);
  expect(notedOfCharges(records)).toMatchObject([{ grains: 42, note: 'Heavy bolt lift' }]);
});

test('a note that was taken out of the plan doesn’t come back', () => {
  const withNote = (notes: string, revisionNumber: number) => ({
    ...revision,
    id: `revision-${revisionNumber}`,
    revisionNumber,
    steps: [{ ...first!, testPoints: first!.testPoints.map((point) => ({ ...point, notes })) }],
  });
  const told = (...revisions: ReturnType<typeof withNote>[]) => {
    const records = { revisions, runs: [], developmentBatches: [], dispositions: [], evidence: [] };
    return remarksOn(revisions[0]!, first!, ['point-1'], records).flatMap(({ notes }) => notes);
  };
  const [before, after] = [withNote('Too hot', 2), withNote('', 3)];
  // In revision 3 the empty note is the latest writing at that place, so revision 2 no longer owns
  // “Too hot”. Revision numbers decide this, not the order in which they are passed.
  expect([told(before), told(after, before)]).toEqual([['Too hot'], []]);
});

test('a note stays with the charge and powder that it was written of, whatever its test point gets later', () => {
  // Ladders give their points the same ids, so this one finds the point in each revision built
  // below, whatever its charge.
  const [hot] = ladder(['41.7']).testPoints;
  const revisionWith = (
    charge: string,
    revisionNumber: number,
    notes = 'Hard bolt',
    powderName = 'N 150',
  ) => {
    const step = { ...first!, testPoints: ladder([charge]).testPoints.map((point) => ({ ...point, notes })) };
    const fixedRecipe = { ...revision.fixedRecipe, powderName };
    return { ...revision, id: `revision-${revisionNumber}`, revisionNumber, fixedRecipe, steps: [step] };
  };
  const told = (...revisions: ReturnType<typeof revisionWith>[]) => {
    const records = { revisions, runs: [], developmentBatches: [], dispositions: [], evidence: [] };
    const latest = revisions.at(-1)!;
    return remarksOn(latest, latest.steps[0]!, [hot!.id], records).map(remarkText);
  };
  const of417 = 'At 41.7 gr Kestrel N 150 you wrote: “Hard bolt”';
  // Revision 2 still carries the note, but it was written of 41.7 gr in revision 1, and that is
  // more than 39.5.
  expect(told(revisionWith('41.7', 1), revisionWith('39.5', 2))).toEqual([]);
  expect(told(revisionWith('41.7', 1), revisionWith('42', 2))).toEqual([of417]);
  // The note first appears at 39.5 gr in revision 2 and is merely carried along to 41.7 in
  // revision 3, so it is told once, of 39.5.
  expect(told(revisionWith('41.7', 1, ''), revisionWith('39.5', 2), revisionWith('41.7', 3))).toEqual([
    'At 39.5 gr Kestrel N 150 you wrote: “Hard bolt”',
  ]);
  expect(told(revisionWith('41.7', 1), revisionWith('41.7', 2, 'Hard bolt', 'N 160'))).toEqual([]);
});

test('what was written of a shot goes with it to the test point where it was really fired', () => {
  const run = noted({});
  const [at41, at417, ...others] = run.results;
  const wrong = { ...typedShot(1, 2700), notes: 'Ejector mark' };
  const right = { ...wrong, id: 'moved' };
  const results = [{ ...at41!, shots: [wrong] }, { ...at417!, shots: [right] }, ...others];
  const moved = { ...run, results };
  // With the members of `TAKEN_BACK`, the exclusion makes `remarksOn` pass over the copy at 41 gr
  // altogether; the note is then told only of 41.7.
  const dispositions = [exclusionOf(moved, 'shot_all', wrong.id)].map((each) => ({ ...each, ...TAKEN_BACK }));
  const records = {
    revisions: [revision],
    runs: [moved],
    developmentBatches: [],
    dispositions,
    evidence: [],
  };
  expect(remarksOn(revision, first!, ['point-1'], records)).toEqual([]);
  expect(remarksOn(revision, first!, ['point-2'], records)).toEqual([
    { of: '41.7 gr Kestrel N 150', notes: ['Ejector mark'], isWeaker: false },
  ]);
});

test('notes of single shots and of what was left out count, those that the app made of a file don’t', () => {
  const run = noted({
    0: `Garmin source SHA-256 ${'a'.repeat(64)} · G7 NOT AVAILABLE — MUZZLE VELOCITY ONLY`,
  });
  const [result, ...others] = run.results;
  const shots = [{ ...typedShot(1, 2700), notes: 'Ejector mark' }, typedShot(2, 2800)];
  const shot = { ...run, results: [{ ...result!, shots }, ...others] };
  // The reason set here isn't one that clears the round itself, so the note of the exclusion
  // counts, and follows that of the shot.
  const dispositions = [{ ...exclusionOf(shot, 'shot_velocity', shots[1]!.id), note: 'Felt hot' }];
  const records = { revisions: [revision], runs: [shot], developmentBatches: [], dispositions, evidence: [] };
  expect(remarksOn(revision, first!, ['point-1'], records)).toEqual([
    { of: '41 gr Kestrel N 150', notes: ['Ejector mark', 'Felt hot'], isWeaker: false },
  ]);
});

// Both come down to words that name kinds of steps. The second does so only once the app's own
// text is cut away, which leaves “ladder”.
test.each([
  'charge ladder',
  // A chronograph's session has such a title.
  `ladder · Garmin source SHA-256 ${'a'.repeat(64)} · G7 NOT AVAILABLE — MUZZLE VELOCITY ONLY`,
])('a slip while typing, or the name of a test, is no word on its rounds: %s', (name) => {
  const run = noted({ 0: name });
  const [result, ...others] = run.results;
  const shots = [typedShot(1, 2700), typedShot(2, 2070)];
  const shot = { ...run, results: [{ ...result!, shots }, ...others] };
  // 2070 for 2700 is a slip of the keys: with this reason, a note tells of the record and not of
  // the round.
  const slip = { ...exclusionOf(shot, 'shot_velocity', shots[1]!.id), reason: 'data_entry_error' as const };
  const notesWith = (note: string) =>
    remarksOn(revision, first!, ['point-1'], {
      revisions: [revision],
      runs: [shot],
      developmentBatches: [],
      dispositions: [{ ...slip, note }],
      evidence: [],
    }).flatMap(({ notes }) => notes);
  expect(notesWith('Digits swapped')).toEqual([]);
});

test('what stands on a range sheet counts, as it was corrected last', () => {
  const run = noted({});
  const sheet = (notes: string, supersedes: EvidenceEnvelope | null = null) =>
    createDevelopmentEvidenceEnvelope({
      run,
      kind: 'manual_attachment',
      payload: {
        lane: 'manual_result_record',
        supersedesEvidenceId: supersedes?.id ?? null,
        rows: [{ testPointId: 'point-2', assessment: 'Stop here', notes }],
      },
    });
  const wrong = sheet('Flat primres');
  // The second sheet names the first as superseded, so the first one's rows are skipped whole;
  // otherwise “Flat primres” would be told too.
  const evidence = [wrong, sheet('Flat primers', wrong)];
  const records = { revisions: [revision], runs: [run], developmentBatches: [], dispositions: [], evidence };
  expect(remarksOn(revision, first!, ['point-2'], records)).toEqual([
    { of: '41.7 gr Kestrel N 150', notes: ['Stop here', 'Flat primers'], isWeaker: false },
  ]);
});

test('what was noted of a box stays with its rounds, and what was noted of fired ones goes with their charge', () => {
  const run = noted({ 0: 'Stiff bolt' });
  const [box] = createDevelopmentReloadBatches({ revision, run });
  const notes = 'One case spoilt';
  const developmentBatches = [confirmDevelopmentReloadBatch({ batch: box!, actualRoundsLoaded: 5, notes })];
  const records = { revisions: [revision], runs: [run], developmentBatches, dispositions: [], evidence: [] };
  const told = (pointId: string) =>
    remarksOn(revision, first!, [pointId], records).flatMap((each) => each.notes);
  // 41 gr is weaker than the second point's 41.7, so the note of its rounds goes along, while the
  // box's note is told only where its own point is loaded.
  expect([told('point-1'), told('point-2')]).toEqual([[notes, 'Stiff bolt'], ['Stiff bolt']]);
  expect(notedOfCharges(records).map(({ note }) => note)).toEqual(['Stiff bolt']);
});
