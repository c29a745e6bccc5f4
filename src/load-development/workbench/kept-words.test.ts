import { expect, test } from 'vitest';
import type { DialogRequest } from '../../platform/dialogs';
import { memorySecureStore } from '../../testing/test-platform';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import type { DevelopmentRun } from '../model/records/run-types';
import { charge, createRun, ladder, withChargesSaid } from '../model/testing/plan-fixture';
import { ACCOUNT } from '../store/testing/account';
import { openPlannedStore } from '../store/testing/open-store';
import { saidOfCharges } from '../workflow/loaded-boxes';
import { requirePlace } from './place';
import { runRoute } from './route/route';
import { hearOfPowder } from './testing/hear-of-powder';
import { createWorkbench, type Workbench } from './workbench';

/** A run of 41, 41.5 and 42 gr, of which 42.5 gr is the most. */
async function openedRun(answer: 'keeps them' | 'changes them') {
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
    buttons.find(({ label }) => (label === 'CHANGE THEM') === (answer === 'changes them'))!.onPress?.();
  };
  /** The app begins anew: it doesn't know any more what was asked. */
  async function start() {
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

type Save = (workbench: Workbench, words: string) => Promise<boolean>;

const ofRun =
  (change: (run: DevelopmentRun, words: string) => DevelopmentRun): Save =>
  ({ do: bench }, words) =>
    bench.saveRun((run) => ({ ...change(run, words), updatedAt: new Date().toISOString() }));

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
    const payload = { rows: [{ caption: words }] };
    return workbench.do.recordEvidence(
      createDevelopmentEvidenceEnvelope({ run, kind: 'controlled_form', payload }),
    );
  },
};

test.each(Object.entries(SAVES))(
  '%s is read for charges when it is saved, and asked about once',
  async (_, save) => {
    const refused = await openedRun('changes them');
    expect(await save(refused.workbench, '45.5 gr today')).toBe(false);
    expect(refused.asked).toEqual([expect.stringContaining('“45.5 gr” is written here, and 42.5 gr')]);
    expect([refused.beside, refused.workbench.getState().problem]).toEqual([
      [''],
      expect.stringMatching(/^Not saved\. Change the words/),
    ]);

    const { workbench, asked } = await openedRun('keeps them');
    expect(await save(workbench, 'Cold and 5 rounds left of lot 45')).toBe(true);
    expect(asked).toEqual([]);
    expect(await save(workbench, '45.5 gr today')).toBe(true);
    expect(await save(workbench, '45.5 gr today')).toBe(true);
    expect(asked).toHaveLength(1);
  },
);

test('a number above the maximum that nothing explains is asked about once, in any language', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const save = SAVES['notes on a result']!;
  for (const words of ['Lane 44, 5 hits', 'Elk 42', '44 gelaai', '44 gelaai']) await save(workbench, words);
  expect(asked).toEqual([expect.stringContaining('“44” would be above the maximum')]);
});

test('the title of a plan is read again once that gives a lower maximum', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const save = (title: string, most: string) => {
    const { fixedRecipe, safetyEnvelope, steps } = requirePlace('plan', workbench.place()).revision;
    const limits = { ...safetyEnvelope, publishedMaxCharge: charge(most) };
    return workbench.do.commitRevision({ title, fixedRecipe, steps, safetyEnvelope: limits }, 'Written');
  };
  expect([await save('46 Sierra', '47'), asked]).toEqual([true, []]);
  expect([await save('46 Sierra', '42.5'), await save('46 Sierra', '42.5')]).toEqual([true, true]);
  expect(asked).toEqual([expect.stringContaining('“46” would be above the maximum')]);
});

test('a powder whose name tells of more than its maximum is asked about when its plan is saved, and no more once a plan has it', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  const save = (powderName: string) => {
    const { title, fixedRecipe, safetyEnvelope, steps } = requirePlace('plan', workbench.place()).revision;
    const content = { title, safetyEnvelope, steps, fixedRecipe: { ...fixedRecipe, powderName } };
    return workbench.do.commitRevision(content, 'Named');
  };
  expect([await save('N 150, lot 44'), asked]).toEqual([true, []]);
  expect(await save('N 150, usar 44')).toBe(true);
  expect(asked).toEqual([expect.stringContaining('“44” reads like a powder charge')]);
  expect([await save('N 150'), await save('N 150, usar 44'), asked.length]).toEqual([true, true, 1]);
});

test.each([
  ['Murom sold out, BR4 instead', []],
  ['N 150 sold out, Norvik Zephyr instead', [expect.stringContaining('in each round?')]],
])('the reason of a revision with another primer: %s', async (reason, questions) => {
  const { workbench, asked } = await openedRun('keeps them');
  const { title, fixedRecipe, safetyEnvelope, steps } = requirePlace('plan', workbench.place()).revision;
  const content = { title, safetyEnvelope, steps, fixedRecipe: { ...fixedRecipe, primer: 'Norvik BR4' } };
  expect(await workbench.do.commitRevision(content, reason)).toBe(true);
  expect(asked).toEqual(questions);
});

test('what stands at a test point is held to its charge, and what was asked elsewhere isn’t asked again', async () => {
  const { workbench, asked } = await openedRun('changes them');
  const save = SAVES['notes on a result']!;
  expect([await save(workbench, 'Really 42 gr'), await save(workbench, '41 gr shot well')]).toEqual([
    false,
    true,
  ]);
  expect(asked).toEqual([expect.stringContaining('“42 gr” is written here, and these rounds have 41 gr')]);
  // The label of another point.
  expect([await save(workbench, '42 gr'), asked.length]).toEqual([false, 2]);
  workbench.standBy('Really 42 gr');
  expect(await save(workbench, 'Really 42 gr')).toBe(true);
});

test('what is written of another powder is held to the maximum of that, also before a plan has any rounds', async () => {
  const { workbench, asked } = await openedRun('changes them');
  hearOfPowder(workbench, 'Harrier', 41);
  expect(await SAVES['a run’s name']!(workbench, 'Harrier 42 gr')).toBe(false);
  expect(await workbench.do.createPlan('Harrier 42 gr')).toBe(false);
  const told = expect.stringContaining(
    '“42 gr” is written here, and 41 gr is the most that is published for Harrier',
  );
  expect(asked).toEqual([told, told]);
  expect(await workbench.do.createPlan('Harrier 41 gr')).toBe(true);
});

test.each([
  ['N135', true],
  ['n135', true],
  ['KT135', true],
  ['N150', false],
  ['135', false],
  ['R7', false],
  ['Shop had no Kestrel, loaded with Zephyr', true],
  ['used Zephyr', true],
])('a box of 42 gr with “%s” as its whole note', async (words, isAsked) => {
  const { workbench, asked } = await openedRun('changes them');
  hearOfPowder(workbench, 'Kestrel N 135', 41);
  await workbench.do.createBatches();
  const box = workbench.getState().snapshot.developmentBatches.find(({ batchCode }) => /P3$/.test(batchCode));
  expect(await workbench.do.confirmBatch(box!.id, 5, words)).toBe(!isAsked);
  expect(asked).toEqual(
    isAsked
      ? [
          expect.stringMatching(
            /is written here, .* 41 gr is published: do not load|is it 42 gr of .* in each round/,
          ),
        ]
      : [],
  );
});

test('charges are held to the maximum of a powder that is only named, and that no other rounds are planned with', async () => {
  const { workbench, asked } = await openedRun('keeps them');
  hearOfPowder(workbench, 'Harrier', 41);
  const ofFirstPoint = SAVES['notes on a result']!;
  expect(await ofFirstPoint(workbench, 'Kestrel was out, used Harrier')).toBe(true);
  expect(await SAVES['a run’s name']!(workbench, 'Faster than Harrier')).toBe(true);
  expect(asked).toEqual([]);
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

test('notes tell of another rifle’s charge as well, and names do not', async () => {
  const { workbench, asked } = await openedRun('changes them');
  workbench.hear({ rifles: [{ id: 'other', name: 'Tikka', caliber: '.338 Lapua Magnum' }] });
  const words = 'The 338 LM likes 57 gr';
  expect(await SAVES['notes on a result']!(workbench, words)).toBe(true);
  expect(await SAVES['notes at a test point']!(workbench, words)).toBe(true);
  const { plan, revision, snapshot } = requirePlace('plan', workbench.place());
  expect(JSON.stringify(saidOfCharges({ plan, revision, snapshot }))).not.toContain('57 gr');
  expect(asked).toEqual([]);

  expect(await SAVES['notes at a test point']!(workbench, 'Like the 338 LM, 57 gr')).toBe(false);
  expect(await SAVES['a test point’s label']!(workbench, '338 LM 57 gr')).toBe(false);
  expect(asked).toHaveLength(2);
});

test('what was settled once is asked of nobody who goes on with it later', async () => {
  const { workbench, start, asked } = await openedRun('keeps them');
  await SAVES['a run’s name']!(workbench, 'No 45 gr');
  await SAVES['the name of a branch']!(workbench, 'Never 45 gr');
  expect(asked).toHaveLength(2);
  const later = await start();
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
  const content = { title, safetyEnvelope, ...withChargesSaid({ fixedRecipe, steps: [compared] }) };
  expect(await workbench.do.commitRevision(content, 'Cases')).toBe(true);
  expect(asked).toEqual([]);
});

test.each<[name: string, notes: string, isAsked: boolean, value?: string]>([
  ['Confirm with 147 Karoo', '', true],
  ['Powders', '', true, 'N135'],
  ['Confirm', 'new bullets, Karoo Longtip', true],
  ['Confirm', 'new bullets, Karoo Longtp', true],
  ['Confirm with Harrier', '', true],
  ['Confirm', 'with Harrier', true],
  ['Confirm with 140 Match', 'Kestrel, 100 m', false],
])(
  'whoever has said how much powder the rounds of “%s” get (%j) is still asked about another bullet or powder: %s',
  async (name, notes, isAsked, value = 'basis') => {
    const { workbench, asked } = await openedRun('changes them');
    hearOfPowder(workbench, 'Kestrel N 150', 41, { bullet: 'Karoo Longtip', bulletWeightGrains: 147 });
    if (/Harrier/.test(name + notes)) hearOfPowder(workbench, 'Harrier', 41);
    if (value === 'N135') hearOfPowder(workbench, 'Kestrel N 135', 41);
    const { title, fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
    const step = ladder([value], { variable: 'custom', customVariable: 'Confirmation', name });
    const testPoints = step.testPoints.map((point) => ({ ...point, notes }));
    const bullets = ladder(['140 Match', '147 Karoo'], {
      ...{ id: 'step-2', order: 1, variable: 'custom', customVariable: 'Bullet' },
    });
    const compared = bullets.testPoints.map((point) => ({ ...point, id: `of-${point.id}` }));
    const steps = [
      { ...step, testPoints },
      { ...bullets, testPoints: compared },
    ];
    const said = withChargesSaid({ fixedRecipe, steps });
    expect(await workbench.do.commitRevision({ title, safetyEnvelope, ...said }, 'Confirm')).toBe(!isAsked);
    expect(asked).toEqual(isAsked ? [expect.stringMatching(/41 gr .*Is it .+ after all\?/s)] : []);
  },
);

test.each([
  ['the step’s name', { name: 'Again with Karoo' }, {}],
  ['what it varies', { customVariable: 'Again with Karoo' }, {}],
  ['notes at a point', {}, { notes: 'Again with Karoo' }],
])('but another bullet’s maximum is told, as that says nothing of it: %s', async (_, ofStep, ofPoint) => {
  const { workbench, asked } = await openedRun('keeps them');
  hearOfPowder(workbench, 'Kestrel N 150', 40, { bullet: 'Karoo', bulletWeightGrains: 147 });
  const { title, fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const step = ladder(['First'], { variable: 'custom', customVariable: 'Case', ...ofStep });
  const steps = [{ ...step, testPoints: step.testPoints.map((point) => ({ ...point, ...ofPoint })) }];
  const content = { title, safetyEnvelope, ...withChargesSaid({ fixedRecipe, steps }) };
  expect(await workbench.do.commitRevision(content, 'Again')).toBe(true);
  expect(asked).toEqual([
    expect.stringMatching(
      /^“Again with Karoo”\n“Karoo” is .* 40 gr is published: do not load or fire 41\.5 gr.*$/,
    ),
  ]);
});

test('the rifle’s name heads all that is printed, so it is read once the plan gives another maximum', async () => {
  const { workbench, asked } = await openedRun('changes them');
  const { profile, revision } = requirePlace('plan', workbench.place());
  const rifle = { ...profile!.rifle, name: 'Sauer, the hot 45.5 gr' };
  await workbench.repository().saveProfile({ ...profile!, rifle, updatedAt: new Date().toISOString() });
  await workbench.refresh();
  expect(await SAVES['notes at a test point']!(workbench, 'Cold')).toBe(true);
  expect(asked).toEqual([]);
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('42.4') };
  expect(await workbench.do.commitRevision({ safetyEnvelope }, 'New edition')).toBe(false);
  expect(asked).toEqual([expect.stringContaining('“45.5 gr” is written here, and 42.4 gr')]);
});
