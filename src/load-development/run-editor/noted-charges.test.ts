/*
 * Checks how charges written in a chronograph's notes decide at which test point rounds stand, and
 * when their owner is asked. Notes become a ShotView CSV, are parsed into a measured session and
 * shared out over a ladder of 41, 41.5 and 42 gr; the placed rounds then go to `notedQuestion`,
 * which compares each note with the planned charge. Later cases follow a shot through import and
 * evidence back to its note, and try a ladder whose points share one charge.
 */
import { expect, test } from 'vitest';
import { parseGarminShotViewCsv } from '../../chronograph/shotview/parse-shotview';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { roundCharges } from '../model/plans/round-charge';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { applyDevelopmentChronographImport } from './chronograph-import';
import { reviewedSession, shareOut } from './chronograph-rounds';
import type { RoundChoices } from './known-rounds';
import { measuredSession } from './measured-sessions';
import { notedQuestion, noteOfShot } from './noted-charges';

const plan = createReadyPlan([ladder(['41', '41.5', '42'], { firingOrder: 'ascending' })]);
const run = createRun(plan);
const [step] = plan.revision.steps;
/**
 * The bullet's weight is given so that “140 gr” in a note isn't taken for a charge.
 */
const powder = { rounds: roundCharges(plan.revision, step!), bulletGrains: 140 };
const snapshot = { evidence: [], runs: [run], dispositions: [], developmentBatches: [] };
const ids = run.results.map(({ testPointId }) => testPointId);

/** A Garmin session with such a note on each of its rounds. */
const measured = (notes: readonly string[], fileName = 'ShotView.csv') =>
  measuredSession({
    ...({ id: 'session-1', source: 'garmin', fileName } as ChronographSession),
    garminShotViewImport: parseGarminShotViewCsv({
      fileName,
      text: [
        '#,Speed (FPS),Time,Shot Notes',
        ...notes.map((note, i) => `${i + 1},${2700 + i},,"${note}"`),
      ].join('\n'),
    }),
  })!;

const share = (
  notes: readonly string[],
  { choices = {}, fileName = '' }: { choices?: RoundChoices; fileName?: string } = {},
) => {
  const session = measured(notes, fileName);
  // Choices are given by position in `notes`, counted from 0, but `shareOut` wants them by the
  // round's physical id.
  const byNumber = Object.fromEntries(
    Object.entries(choices).map(([at, choice]) => [session.shots[Number(at)]!.physicalRoundId, choice]),
  );
  const shared = shareOut({ run, step: step!, snapshot, powder }, session, { choices: byNumber });
  // One digit for each round: 1 to 3 for the test point, 0 for none, since `indexOf` gives -1
  // there. “221” puts two rounds at 41.5 gr and one at 41.
  const places = shared.rounds.map(({ testPointId }) => ids.indexOf(testPointId ?? '') + 1).join('');
  // Rounds without a test point are left out: there is no planned charge to hold their note
  // against.
  const placed = shared.rounds.flatMap(({ note, testPointId }) => (testPointId ? { note, testPointId } : []));
  return { ...shared, places, question: notedQuestion(placed, powder) };
};

test('rounds stand at the charge that was written of them in the chronograph', () => {
  // A decimal comma, a missing unit and words around the number are all understood. In the last
  // note 140 is the bullet, which leaves 41 and so the first point.
  const mixed = share(['42 gr', '41,5 gr', '41 gr cold', '42.0', '140 gr bullet, 41 gr']);
  expect(mixed).toMatchObject({ places: '32131', isTold: true, doubt: '', question: null });
  // Many shoot one series with each charge, and call it that.
  expect(share(['', ''], { fileName: 'N150 41.5gr.csv' })).toMatchObject({ places: '22', question: null });
  // The file's name speaks for a round without a note of its own, but here it names just the
  // bullet's weight. “Gust” has no digit and is passed over at once.
  expect(share(['', 'Gust'], { fileName: '140 gr match.csv' })).toMatchObject({
    places: '00',
    isTold: false,
  });
});

test('a charge that no test point has is asked about, also once its owner has chosen one', () => {
  const notes = ['43.6 gr', '43.6 gr', '41 gr'];
  const open = share(notes);
  expect(open).toMatchObject({ places: '001', question: null });
  expect(open.doubt).toMatch(/^“43.6 gr” is written of 2 rounds, and no test point/);
  // One choice settles both rounds with the same note. They now stand at 41.5 gr against a written
  // 43.6, so the question comes up, and as 43.6 is above the published 42.5 it also warns.
  const chosen = share(notes, { choices: { 0: ids[1]! } });
  expect(chosen).toMatchObject({ places: '221', doubt: '' });
  expect(chosen.question).toMatchObject({
    title: 'Were these rounds loaded with 41.5 gr?',
    message:
      'The notes say “43.6 gr” of 2 rounds. 42.5 gr is the most that is published: don’t fire rounds that hold more.',
  });
  // Null is a choice too: rounds that are kept out of the run leave no doubt.
  expect(share(notes, { choices: { 0: null, 1: null } }).doubt).toBe('');
});

test('a shot that is moved later is still known by its note', () => {
  const { session, rounds } = share(['41 gr', '41.5 gr']);
  const payload = reviewedSession(run, session, rounds);
  const evidence = [{ kind: 'chronograph_import', payload }] as unknown as EvidenceEnvelope[];
  // The round noted “41 gr” was placed at the first point, so this shot should raise no question
  // there and one at each of the other two.
  const [shot] = applyDevelopmentChronographImport(run, payload).results[0]!.shots;
  const moved = (testPointId: string) =>
    notedQuestion([{ note: noteOfShot(evidence, shot!), testPointId }], powder)?.title;
  expect(ids.map(moved)).toEqual([
    undefined,
    'Were these rounds loaded with 41.5 gr?',
    'Were these rounds loaded with 42 gr?',
  ]);
});

test('where all test points have the same charge, their rounds are still told by the order', () => {
  const depths = ladder(['20', '30'], { variable: 'jump_thousandths_in', firingOrder: 'ascending' });
  const { revision, ...others } = createReadyPlan([depths]);
  const seated = createRun({ revision, ...others });
  const place = { run: seated, step: depths, snapshot: { ...snapshot, runs: [seated] } };
  const planned = { rounds: roundCharges(revision, revision.steps[0]!), bulletGrains: 140 };
  const shared = (note: string) => shareOut({ ...place, powder: planned }, measured(Array(10).fill(note)));
  const placesOf = ({ rounds }: ReturnType<typeof shared>) =>
    rounds.map(({ testPointId }) => seated.results.findIndex((each) => each.testPointId === testPointId) + 1);
  // The note suits both depths and so can't tell them apart: the order gives five rounds to each.
  // 42 gr suits neither, and then the order isn't used.
  expect(placesOf(shared('41.5 gr')).join('')).toBe('1111122222');
  expect(shared('41.5 gr').isTold).toBe(false);
  expect(placesOf(shared('42 gr')).join('')).toBe('0000000000');
});
