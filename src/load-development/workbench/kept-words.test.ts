/*
 * Checks that words which are saved with a plan or a run are read for charges, and that their
 * owner is asked about a charge that clashes with a published maximum or with the planned load.
 * openedRun stores a plan and a run, opens a workbench on that run and collects the questions that
 * its dialogs show, which one fixed button answers. SAVES brings several ways of writing words
 * down to one signature, so the same words can go through each of them. Calling start again gives
 * a second workbench over the same database, which shows what answers outlast the first.
 */
import { expect, test } from 'vitest';
import type { DialogRequest } from '../../platform/dialogs';
import { memorySecureStore } from '../../testing/test-platform';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import { EMPTY_FIXED_RECIPE } from '../model/plans/plans';
import { withBoughtRounds } from '../model/plans/recipe-charge';
import { withDoubtsSettled } from '../model/plans/same-charge';
import type { DevelopmentRun } from '../model/records/run-types';
import { charge, createRun, ladder, withChargesSaid } from '../model/testing/plan-fixture';
import { ACCOUNT } from '../store/testing/account';
import { openPlannedStore } from '../store/testing/open-store';
import { requirePlace } from './place';
import { runRoute } from './route/route';
import { hearOfPowder } from './testing/hear-of-powder';
import { createWorkbench, type Workbench } from './workbench';

/** A run of 41, 41.5 and 42 gr, of which 42.5 gr is the most. */
async function openedRun(answer: 'keeps them' | 'changes them') {
  // What is left after database and repository are taken out goes to createRun as it is, so the
  // run belongs to the very plan that was stored.
  const { database, repository, ...plan } = await openPlannedStore({ step: ladder(['41', '41.5', '42']) });
  const run = createRun(plan);
  await repository.saveRun(run);
  const asked: string[] = [];
  /** What stood on the page beside each question. */
  const beside: string[] = [];
  let problem = () => '';
  const show = ({ message = '', buttons = [] }: DialogRequest) => {
    asked.push(message);
    beside.push(problem());
    // Leans on the order of the buttons: the first one goes back to change the words, the last one
    // keeps them. A dialog without buttons would throw here, so a mere notice can't pass for a
    // question.
    buttons.at(answer === 'changes them' ? 0 : -1)!.onPress?.();
  };
  /** The app begins anew: it doesn't know any more what was asked. */
  async function start() {
    // The database is shared between calls while the secure store is new, so a later workbench can
    // know of an earlier answer only by what was written to the database.
    const workbench = createWorkbench({
      ...{ ownerUserId: ACCOUNT, database, dialogs: { show } },
      secureStore: memorySecureStore(),
    });
    await workbench.open();
    workbench.goTo(runRoute(run));
    problem = () => workbench.getState().problem;
    return workbench;
  }
  return { workbench: await start(), start, asked, beside };
}

/**
 * Resolves to true once the words are stored, and to false when their owner went back to change
 * them.
 */
type Save = (workbench: Workbench, words: string) => Promise<boolean>;

/**
 * Curried, so that an entry of SAVES gives just the change. The callback gets the run as the
 * workbench holds it, and the new time is laid over whatever the change returned.
 */
const ofRun =
  (change: (run: DevelopmentRun, words: string) => DevelopmentRun): Save =>
  ({ do: bench }, words) =>
    bench.saveRun((run) => ({ ...change(run, words), updatedAt: new Date().toISOString() }));

/**
 * Puts the words at the first test point of the first step and commits the whole as a new
 * revision. The other points go along unchanged, but further steps would be dropped, so this fits
 * plans of a single step.
 */
const inRevision =
  (change: (words: string) => object): Save =>
  (workbench, words) => {
    const { title, fixedRecipe, safetyEnvelope, steps } = requirePlace('plan', workbench.place()).revision;
    const [step] = steps;
    const [point, ...points] = step!.testPoints;
    const testPoints = [{ ...point!, ...change(words) }, ...points];
    const content = { title, fixedRecipe, safetyEnvelope, steps: [{ ...step!, testPoints }] };
    return workbench.do.commitRevision(content, 'Written');
  };

/**
 * The keys serve twice: as titles in the table test below, and as names by which the other tests
 * pick a save. Renaming one means renaming it there, too, as the `!` behind each lookup hides a
 * missing key from the type check.
 */
const SAVES: Record<string, Save> = {
  'a run’s name': ofRun((run, label) => ({ ...run, label })),
  'who shot it': ofRun((run, shooter) => ({ ...run, shooter })),
  'notes on a result': ofRun((run, notes) => ({
    ...run,
    results: run.results.map((result, i) => (i === 0 ? { ...result, notes } : result)),
  })),
  'a member that nobody has thought of yet': ofRun((run, text) => ({ ...run, later: { said: [text] } })),
  'notes at a test point': inRevision((notes) => ({ notes })),
  'a test point’s label': inRevision((label) => ({ label })),
  'the name of a branch': ({ do: bench }, words) => bench.branchPlan(words, `Branch: ${words}`),
  'the name of a template': (workbench, words) => {
    const { steps } = requirePlace('plan', workbench.place()).revision;
    return workbench.do.saveAsTemplate(words, false, steps);
  },
  'a sheet or file that is kept with the run': (workbench, words) => {
    const { run } = requirePlace('run', workbench.place());
    // The words lie two levels deep in the payload, under a key of this test's own, so they are
    // found only if the evidence is searched all the way down.
    const payload = { rows: [{ caption: words }] };
    return workbench.do.recordEvidence(
      createDevelopmentEvidenceEnvelope({ run, kind: 'controlled_form', payload }),
    );
  },
};

// Runs once for each entry of SAVES, with two stores of its own: one whose owner takes the words
// back, and one whose owner keeps them.
test.each(Object.entries(SAVES))(
  '%s is read for charges when it is saved, and asked about once',
  async (_, save) => {
    const refused = await openedRun('changes them');
    expect(await save(refused.workbench, '45.5 gr today')).toBe(false);
    expect(refused.asked).toEqual([expect.stringContaining('“45.5 gr” is written here, and 42.5 gr')]);
    // The problem was still empty while the question stood open and was set only by the refusal,
    // so the page didn't speak of a failure before there was an answer.
    expect([refused.beside, refused.workbench.getState().problem]).toEqual([
      [''],
      expect.stringMatching(/^Not saved\. Change the words/),
    ]);

    const { workbench, asked } = await openedRun('keeps them');
    // Numbers alone aren't charges: the 5 counts rounds and the 45 names a lot. Both must get
    // through without a question, though 45 is more than 42.5.
    expect(await save(workbench, 'Cold and 5 rounds left of lot 45')).toBe(true);
    expect(asked).toEqual([]);
    expect(await save(workbench, '45.5 gr today')).toBe(true);
    // The same words once more: the answer to the first save has to cover them, which leaves one
    // question for two saves.
    expect(await save(workbench, '45.5 gr today')).toBe(true);
    expect(asked).toHaveLength(1);
  },
);

// The row holds 45.5 gr twice: in notes that its owner proposed, and in a warning that the app
// worded. One question comes, for the notes, and it doesn't quote the warning.
test('of what the app itself says of a file, its owner is asked nothing', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const { run } = requirePlace('run', workbench.place());
  const row = {
    proposed: { notes: '45.5 gr' },
    warnings: ['In the file, these rounds have 45.5 gr, and this point has 41 gr.'],
  };
  const payload = { rows: [row] };
  const evidence = createDevelopmentEvidenceEnvelope({ run, kind: 'controlled_form', payload });
  expect(await workbench.do.recordEvidence(evidence)).toBe(true);
  expect(asked).toEqual([expect.not.stringContaining('In the file')]);
});

test('the title of a plan is read again once that gives a lower maximum', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const save = (title: string, most: string) => {
    const { fixedRecipe, safetyEnvelope, steps } = requirePlace('plan', workbench.place()).revision;
    const limits = { ...safetyEnvelope, publishedMaxCharge: charge(most) };
    return workbench.do.commitRevision({ title, fixedRecipe, steps, safetyEnvelope: limits }, 'Written');
  };
  // 46 gr lies below the maximum of 47 gr that is saved along with it, so there is nothing to ask
  // yet.
  expect([await save('46 gr Sierra', '47'), asked]).toEqual([true, []]);
  // The title stays the same while the maximum falls to 42.5 gr, and now 46 gr is above it. The
  // second commit changes neither and asks nothing more, which makes one question for the two.
  expect([await save('46 gr Sierra', '42.5'), await save('46 gr Sierra', '42.5')]).toEqual([true, true]);
  expect(asked).toEqual([expect.stringContaining('“46 gr” is written here, and 42.5 gr')]);
});

test('what stands at a test point is held to its charge, and what was asked elsewhere isn’t asked again', async () => {
  const { workbench, asked } = await openedRun('changes them');
  const save = SAVES['notes on a result']!;
  // The first result belongs to the point with 41 gr. So 42 gr is asked about there although it
  // stays below the maximum of 42.5 gr, while 41 gr agrees with the point and passes.
  expect([await save(workbench, 'Really 42 gr'), await save(workbench, '41 gr shot well')]).toEqual([
    false,
    true,
  ]);
  expect(asked).toEqual([expect.stringContaining('“42 gr” is written here, and this load has 41 gr')]);
  // The label of another point.
  expect([await save(workbench, '42 gr'), asked.length]).toEqual([false, 2]);
  // The dialogs of this test still press the button that refuses. That the save succeeds therefore
  // shows that no question came for words that were stood by beforehand.
  workbench.standBy('Really 42 gr');
  expect(await save(workbench, 'Really 42 gr')).toBe(true);
});

// Grows one note step by step. “45,5” with a decimal comma is asked about, “cold” adds nothing, 47
// is a new number that may be a charge, and 30 is a count of shots: two questions for four saves.
test('notes that are written on are asked about only where they say something new', async () => {
  const { workbench, start, asked } = await openedRun('keeps them');
  const save = SAVES['notes on a result']!;
  await save(workbench, 'Group of 45,5');
  // From here on a workbench goes on that never asked about 45,5 itself. That it stays silent
  // about it must come from what is stored.
  const later = await start();
  await save(later, 'Group of 45,5, cold');
  expect(asked).toHaveLength(1);
  await save(later, 'Group of 45,5, cold. Went to 47');
  expect(asked).toHaveLength(2);
  await save(later, 'Group of 45,5, cold. Went to 47, 30 shots');
  expect(asked).toHaveLength(2);
});

test('what is written of another powder is held to the maximum of that', async () => {
  const { workbench, asked } = await openedRun('changes them');
  // 42 gr is allowed for the planned powder, whose maximum is 42.5 gr, but it is too much for
  // Harrier with 41 gr. The name beside the charge decides which maximum counts.
  hearOfPowder(workbench, 'Harrier', 41);
  expect(await SAVES['a run’s name']!(workbench, 'Harrier 42 gr')).toBe(false);
  expect(asked).toEqual([
    expect.stringMatching(/“Harrier” .* 41 gr is published: do not load or fire 42 gr/),
  ]);
});

test('charges are held to the maximum of a powder that is only named, and that no other rounds are planned with', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  hearOfPowder(workbench, 'Harrier', 41);
  const ofFirstPoint = SAVES['notes on a result']!;
  // No charge is written, so the planned one is taken for the powder that is named. The first
  // point has 41 gr, which is just what is published for Harrier, and a charge that equals the
  // maximum raises no question.
  expect(await ofFirstPoint(workbench, 'Kestrel was out, used Harrier')).toBe(true);
  expect(asked).toEqual([]);
  // The name of a run speaks of all its points, and the last of them has 42 gr, which is above 41.
  // So the same word that passed at the first point is asked about here, and once for two saves.
  for (const words of ['Harrier', 'Harrier']) await SAVES['a run’s name']!(workbench, words);
  expect(asked).toEqual([
    expect.stringMatching(/“Harrier” .* 41 gr is published: do not load or fire 42 gr/),
  ]);

  const { title, fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const compared = ladder(['Kestrel N 150', 'Harrier'], { variable: 'powder', name: 'Kestrel and Harrier' });
  const steps = [
    {
      ...compared,
      testPoints: compared.testPoints.map((point, i) => ({
        ...point,
        powder: {
          name: String(point.value),
          charge: charge(['42', '40'][i]!),
          publishedStartCharge: null,
          publishedMaxCharge: null,
        },
      })),
    },
  ];
  expect(
    await workbench.do.commitRevision({ title, fixedRecipe, safetyEnvelope, steps }, 'Try Harrier, too'),
  ).toBe(true);
  expect(asked).toHaveLength(1);
});

test('what was settled once is asked of nobody who goes on with it later', async () => {
  const { workbench, start, asked } = await openedRun('keeps them');
  await SAVES['a run’s name']!(workbench, 'No 45 gr');
  await SAVES['the name of a branch']!(workbench, 'Never 45 gr');
  expect(asked).toHaveLength(2);
  const later = await start();
  // Both copy what already holds the words that were settled, so they must not ask about them
  // again. The same goes for the plan's next revision, further down, as “Cold” says nothing new.
  for (const copy of [later.do.createBatches, later.do.repeatRun]) expect(await copy()).toBe(true);
  const { plan } = requirePlace('plan', later.place());
  later.goTo({ view: 'plan', rifleProjectileProfileId: plan.rifleProjectileProfileId, planId: plan.id });
  expect(await SAVES['notes at a test point']!(later, 'Cold')).toBe(true);
  expect(asked).toHaveLength(2);
});

test('what a plan’s owner has said of its points as a whole isn’t asked of each', async () => {
  const { workbench, asked } = await openedRun('changes them');
  const { title, fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const compared = ladder(['Case of 42 gr', 'Lapua'], { variable: 'custom', customVariable: 'Case' });
  // withChargesSaid goes last, so its recipe and steps are the ones that are saved. “Case of 42
  // gr” would otherwise read like a charge, and this phone would refuse it.
  const content = { title, safetyEnvelope, ...withChargesSaid({ fixedRecipe, steps: [compared] }) };
  expect(await workbench.do.commitRevision(content, 'Cases')).toBe(true);
  expect(asked).toEqual([]);
});

test('a weight of powder is asked about once at rounds that are called bought, and what stood there before with that answer', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const { title, fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const [step] = [ladder(['A', 'B'], { variable: 'custom', customVariable: 'Magazine', name: 'Magazines' })];
  // The step stays the same in both commits below. While the rounds are loaded ones, 39 gr passes;
  // once the recipe calls them bought, the same words contradict the plan and are asked about.
  const steps = [{ ...step!, instructions: 'Was 39 gr N150' }];
  const loaded = { ...withChargesSaid({ fixedRecipe, steps }), title, safetyEnvelope };
  expect(await workbench.do.commitRevision(loaded, 'Loaded')).toBe(true);
  expect(asked).toEqual([]);
  const bought = { title, steps, safetyEnvelope, fixedRecipe: withBoughtRounds(EMPTY_FIXED_RECIPE) };
  expect(await workbench.do.commitRevision(bought, 'Bought')).toBe(true);
  expect(asked).toEqual([expect.stringContaining('“39 gr” is written here, and by this plan')]);

  const note = SAVES['notes at a test point']!;
  // 140 gr passes as the weight of a bullet, whereas 47 gr beside the name of a powder, below, is
  // a charge that bought rounds shouldn't have.
  expect(await note(workbench, 'Match 140 gr, cold')).toBe(true);
  expect(asked).toHaveLength(1);
  for (const words of ['47 gr N150 in these', '47 gr N150 in these']) {
    expect(await note(workbench, words)).toBe(true);
  }
  expect(asked.slice(1)).toEqual([expect.stringContaining('“47 gr” is written here, and by this plan')]);
});

test('whoever has said that the lots of bought rounds are no charges isn’t asked that of their plan’s title', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const { safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const fixedRecipe = withBoughtRounds(EMPTY_FIXED_RECIPE);
  const compared = ladder(['Lot 41', 'Lot 43'], { variable: 'custom', customVariable: 'Lot', name: 'Lots' });
  // Settles the doubts about the points before the first commit. That covers 41 and 43 in the
  // title as well, but not the 44 that is added to it later.
  const steps = [withDoubtsSettled(compared, { fixedRecipe, steps: [compared] })];
  const saved = (title: string) =>
    workbench.do.commitRevision({ title, steps, safetyEnvelope, fixedRecipe }, 'Bought');
  expect(await saved('Factory lots 41 and 43')).toBe(true);
  expect(asked).toEqual([]);
  expect(await saved('Factory lots 41 and 43, load 44')).toBe(true);
  expect(asked).toHaveLength(1);
});

test('the rifle’s name heads all that is printed, so it is read once the plan gives another maximum', async () => {
  const { workbench, asked } = await openedRun('changes them');
  const { profile, revision } = requirePlace('plan', workbench.place());
  const rifle = { ...profile!.rifle, name: 'Sauer, the hot 45.5 gr' };
  // Goes to the repository directly, past the workbench and its questions. The refresh is needed
  // for the workbench to see the new name.
  await workbench.repository().saveProfile({ ...profile!, rifle, updatedAt: new Date().toISOString() });
  await workbench.refresh();
  // The name already says 45.5 gr, which is above 42.5, but this save changes neither the name nor
  // the maximum, so it isn't the time to ask.
  expect(await SAVES['notes at a test point']!(workbench, 'Cold')).toBe(true);
  expect(asked).toEqual([]);
  // 42.4 gr still leaves room for the hottest point with 42 gr, so it is the name of the rifle
  // that clashes and not the plan's own charges.
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('42.4') };
  expect(await workbench.do.commitRevision({ safetyEnvelope }, 'New edition')).toBe(false);
  expect(asked).toEqual([expect.stringContaining('“45.5 gr” is written here, and 42.4 gr')]);
});
