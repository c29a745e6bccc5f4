import { expect, test, vi } from 'vitest';
import type { Core } from '../../core/core';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { withConfirmed } from '../../records/called-right';
import { endedWarnings, saidOfEnded, seenAboveIn } from '../../records/charges/ended-warnings';
import { powderQuestion } from '../../records/charges/names/powder-question';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { allAbove, createWarnedRounds } from '../../records/charges/warned-rounds';
import { createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { atOnce } from '../../shared/in-turns';
import { powderText } from '../model/plans/powder';
import type { FixedRecipe } from '../model/records/plan-types';
import { charge } from '../model/testing/plan-fixture';
import { createDevelopmentId } from '../model/values/ids';
import { requirePlace } from './place';
import { planRoute, runRoute } from './route/route';
import { tellBoxes } from './tell-boxes';
import { hearOfPowder } from './testing/hear-of-powder';
import { phoneWithRun } from './testing/phone-with-run';

const OWN = { id: 'own', rifle: 'Modern', mostGrains: 43 };

/** What the rest of the app hears of the boxes of one run, with five rounds of 42 gr in one of them. */
async function loadedBoxes(recipe?: Partial<FixedRecipe>) {
  const workbench = await (await phoneWithRun()).start();
  if (recipe) {
    const { revision, run } = requirePlace('run', workbench.place());
    workbench.goTo(planRoute(revision));
    await workbench.do.commitRevision({ fixedRecipe: { ...revision.fixedRecipe, ...recipe } }, 'Recipe');
    const own = { ...run, id: createDevelopmentId('run'), revisionId: workbench.place().revision!.id };
    await workbench.repository().saveRun(own);
    await workbench.refresh();
    workbench.goTo(runRoute(own));
  }
  const stores = new Map<unknown, unknown>();
  const subject = (create: () => unknown) => {
    if (!stores.has(create)) stores.set(create, create());
    return stores.get(create);
  };
  const opened: string[] = [];
  const navigation = { goTo: (_: unknown, arrive: () => void) => arrive() };
  let wasTold = false;
  (subject(createRunBoxes) as ReturnType<typeof createRunBoxes>).subscribe(() => {
    wasTold = true;
  });
  const stop = tellBoxes({ navigation, subject } as unknown as Core, {
    workbench,
    stages: { openRun: async ({ id }, section) => void opened.push(`${id} ${section}`) },
  });
  // React refuses a screen that another one changes while it is drawn.
  expect(wasTold).toBe(false);
  const place = requirePlace('run', workbench.place());
  const runBoxes = () => (subject(createRunBoxes) as ReturnType<typeof createRunBoxes>).getState();
  const told = (cartridge = place.profile.rifle.calibre!, rifleId = 'another') =>
    runBoxes().cautionsFor({ rifleId, cartridge });
  await workbench.do.createBatches();
  const boxes = workbench.getState().snapshot.developmentBatches;
  const box = boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === '42');
  await workbench.do.confirmBatch(box!.id, 5, '');
  const warned = (subject(createWarnedRounds) as ReturnType<typeof createWarnedRounds>).getState;
  return { workbench, place, box: box!, warned, runBoxes, told, opened, stop };
}

test('whoever fires is warned of loaded boxes once less is published than they hold', async () => {
  const { workbench, place, runBoxes, told, opened, stop } = await loadedBoxes();
  const { revision, run } = place;
  expect(told()).toEqual([]);
  workbench.goTo(planRoute(revision));
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') };
  await workbench.do.commitRevision({ safetyEnvelope }, 'Lower');
  expect(told()).toMatchObject([
    { message: expect.stringMatching(/5 rounds with .* and 41\.2 gr is the most/) },
  ]);
  expect(told('.22 LR')).toEqual([]);
  expect(told('My wildcat')).toHaveLength(1);

  // Another run was looked at since.
  await workbench.do.createRun(run.stepId);
  expect(workbench.place().run?.id).not.toBe(run.id);
  runBoxes().open(told()[0]!.runIds![0]!);
  expect(opened).toEqual([`${run.id} ammunition`]);
  stop();
  expect(told()).toEqual([]);
});

test('whoever fires is asked what boxes hold whose notes may mean too much by now', async () => {
  const { workbench, box, told, warned } = await loadedBoxes();
  await workbench.do.confirmBatch(box.id, 5, 'two got 0.4 more');
  expect(told()).toEqual([]);
  hearOfPowder(workbench, 'N 150', 42.2);
  expect(told()).toMatchObject([
    {
      title: 'What is in these boxes?',
      line: expect.stringMatching(/^More powder than the maximum may be in boxes of /),
    },
  ]);
  const { elsewhere = [] } = workbench.getState().snapshot;
  const document = { ...normalizeData({}), publishedCharges: [...elsewhere] };
  expect(allAbove(warned().runs, document)).toMatchObject([{ id: box.id, grains: 42.4, mostGrains: 42.2 }]);
});

test.each([
  ['its book gives its own rifle more', (rifleId: string) => [{ ...OWN, rifleId }]],
  ['its plan’s maximum was confirmed for its own rifle', () => undefined],
])('whoever fires a box in a rifle that takes less is warned of it, though %s', async (_, forRiflesOf) => {
  const { workbench, place, told } = await loadedBoxes();
  const { profile, revision } = place;
  const { rifle, projectile } = profile;
  const line = {
    ...{ id: 'said', planId: 'm', plan: '', isOfBook: true, rifleId: 'another', mostGrains: 41.2 },
    ...{ cartridge: rifle.calibre!, bullet: projectile.model, bulletWeightGrains: projectile.weightGrains },
    ...{ powder: powderText(revision.fixedRecipe), forRifles: forRiflesOf(rifle.id) },
  };
  workbench.hear({ elsewhere: [line] });
  if (!line.forRifles) {
    workbench.goTo(planRoute(revision));
    await workbench.do.commitRevision({ overrules: ['said'] }, 'Compared');
  }
  expect(told()).toMatchObject([{ message: expect.stringContaining('41.2 gr is the most') }]);
  expect(told(rifle.calibre!, rifle.id)).toEqual([]);
});

test('who fills a jar with another powder is asked which one its former boxes have, whatever lies open', async () => {
  const { workbench, place, box, warned } = await loadedBoxes({
    powderManufacturer: '',
    powderName: 'Blue jar',
  });
  const { rifle, projectile } = place.profile;
  const rounds = {
    ...{ rifleId: rifle.id, cartridge: rifle.calibre!, powder: 'Norrkrut 204', powderChargeGrains: 0 },
    ...{ bullet: projectile.model, bulletWeightGrains: projectile.weightGrains },
  };
  const called = (at: number) => withConfirmed(powderQuestion('Blue jar', [rounds]).answers[at]!.keeps);
  function after(document: LocalData, change: DocumentChange): LocalData {
    const changed = normalizeData(change(document));
    workbench.hear({ answers: changed.confirmedChanges, elsewhere: changed.publishedCharges });
    return { ...changed, seenAbove: atOnce(seenAboveIn(changed, warned())) };
  }
  const isOne = after(after(normalizeData({}), withMaximumOfBook(rounds, 41.2)), called(0));
  expect(allAbove(warned().runs, isOne)).toMatchObject([{ id: box.id, mostGrains: 41.2 }]);
  const isTwo = after(isOne, called(1));
  const [ended] = endedWarnings(isTwo, warned());
  const { question, answers } = saidOfEnded(ended!, isTwo);
  expect(question).toMatch(/Blue jar was Norrkrut 204 then\. Which powder is in these rounds\?$/);
  workbench.goTo(planRoute(place.revision));
  warned().runs.savePowder!([box.id], answers[0]!.powder!);
  await vi.waitFor(() => expect(allAbove(warned().runs, isTwo)).toMatchObject([{ mostGrains: 41.2 }]));
});
