import { expect, test } from 'vitest';
import { roundCharges } from '../model/plans/round-charge';
import { charge, createReadyPlan, ladder, projectile, rifle } from '../model/testing/plan-fixture';
import { pointNames } from '../run-editor/points';
import { requirePlace } from '../workbench/place';
import { planRoute, runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { aboveNotedQuestion } from './above-noted';
import { boxesQuestion, type LoadedRounds, withCharges, wordsOfRun } from './box-questions';

/** A plan for 41, 41.5 and 42 gr of Kestrel. Of Harrier, a load from elsewhere says that 41.2 gr is the most. */
function createPlace(steps = [ladder(['41', '41.5', '42'])]) {
  const { profile, plan, revision: ready } = createReadyPlan(steps);
  const revision = { ...ready, fixedRecipe: { ...ready.fixedRecipe, brass: 'Lapua' } };
  const said = {
    ...{ planId: 'friend', plan: 'Friend', loadId: 'theirs', rifleId: rifle.id, cartridge: rifle.calibre },
    ...{ bullet: projectile.model, bulletWeightGrains: projectile.weightGrains },
    ...{ powder: 'Harrier', mostGrains: 41.2 },
  };
  const elsewhere = [said, { ...said, powder: 'M2208', mostGrains: 39 }];
  const powdersInUse = ['Kestrel N 150', 'Osprey'];
  const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], elsewhere, powdersInUse };
  return { plan, revision, snapshot, step: revision.steps[0]! };
}

const boxAt = ({ step }: ReturnType<typeof createPlace>, at: number) => ({
  testPointId: step.testPoints[at]!.id,
  confirmations: [],
});

const boxQuestion = (
  place: Parameters<typeof boxesQuestion>[0],
  box: Parameters<typeof boxesQuestion>[1][0]['box'],
  loaded: LoadedRounds,
) => boxesQuestion(place, [{ box, ...loaded }])?.question ?? null;

function questionOn(notes: string, at = 0) {
  const place = createPlace();
  return boxQuestion(place, boxAt(place, at), { rounds: 5, notes });
}

test.each([
  ['loaded 42,7 gr', 0, '42,7 gr'],
  ['2.8 g by the small scale', 0, '2.8 g'],
  ['47.8 in the last three', 0, '47.8'],
  ['loaded 43', 0, '43'],
  ['loaded 41,5 gr', 0, '41,5 gr'],
  ['alle mit 2,7 gr', 0, '2,7 gr'],
  ['0.7 gr more', 2, '0.7 gr'],
])('the note “%s” on a box is asked about because it reads like another charge', (notes, at, weight) => {
  expect(questionOn(notes, at)?.message).toContain(`“${weight}”`);
});

test('a charge that was typed with a comma is written as one number wherever a box is spoken of', () => {
  const place = createPlace([ladder(['41', '41,5'])]);
  const boxes = [0, 1].map((at) => ({ box: boxAt(place, at), rounds: 5, notes: 'loaded 42 gr' }));
  const { question } = boxesQuestion(place, boxes)!;
  expect(question.message).toContain('41.5 gr Kestrel');
  const names = [...pointNames(place.revision).values()];
  expect([question.title, question.message, ...names].join()).not.toContain('41,5');
});

test.each([
  'a heaped scoop each',
  'ekstra',
  'en skje til',
  'scale read low',
  'dads tin',
  'took the other one',
  'Kestrel',
  'N140',
  'used Zephyr',
  'all Zephyr',
  'topped up, by eye',
  'mais pólvora',
  'Osprey',
  '2 Stk mit Sperber',
  'dos con Zorzal',
  'Füller eine Raste höher',
  'reichlich',
  'randvoll',
  'one click up',
  'généreux',
  'tot de rand',
  'loaded with the next charge',
])('“%s” may tell of another charge than the planned one, and is asked about', (notes) => {
  expect(questionOn(notes)).toMatchObject({
    title: 'Is it 41 gr Kestrel N 150 in each round?',
    message: `Your note says “${notes}”. The box counts as the same powder lot as the others.`,
    confirm: 'YES, 41 GR KESTREL N 150',
  });
});

test.each([
  ['', undefined, 'the same powder lot as the others'],
  ['A', undefined, 'powder lot A'],
  ['A', 'Lot B', 'powder Lot B'],
])(
  'a note on another tin is answered with the lot that counts: planned “%s”, said “%s”',
  (powderLot, lot, counted) => {
    const planned = createPlace();
    const { fixedRecipe } = planned.revision;
    const place = {
      ...planned,
      revision: { ...planned.revision, fixedRecipe: { ...fixedRecipe, powderLot } },
    };
    const questionOn = (notes: string) => boxQuestion(place, boxAt(place, 0), { rounds: 5, notes, lot });
    for (const notes of ['new powder lot B, lot A is empty', 'new tin']) {
      expect(questionOn(notes)?.message).toBe(`Your note says “${notes}”. The box counts as ${counted}.`);
    }
    // Harmless by their words, and asked about only where they speak against the lot that counts.
    const isAsked = powderLot !== '' && lot === undefined;
    for (const notes of ['lot B from here', 'new lot', 'powder lot 47']) {
      expect(questionOn(notes) !== null).toBe(isAsked);
    }
    expect(questionOn('lot A, CCI')).toBeNull();
  },
);

test.each([
  ['Harrier', 1, 'with that no more than 41.2 gr is published: do not load or fire 41.5 gr'],
  ['Harrier', 0, 'if they hold Harrier, take them apart'],
  ['varget', 0, 'if they hold varget, take them apart'],
  ['Osprey', 0, 'if they hold Osprey, take them apart'],
  ['Kestrel N 160', 0, 'if they hold Kestrel N 160, take them apart'],
  ['Kestrel lot 12', 0, undefined],
  ['4512', 0, undefined],
  ['B', 0, undefined],
  ['N150 lot B', 0, undefined],
])('“%s” as a powder lot is asked about where it is another powder', (lot, at, told) => {
  const place = createPlace();
  const question = boxQuestion(place, boxAt(place, at), { rounds: 5, notes: '', lot });
  expect(question?.message).toEqual(told && expect.stringContaining(told));
  if (told) expect(question?.title).toBe(`Is “${lot}” a lot of Kestrel N 150?`);
});

test('a powder’s name as a lot is asked about once, and hides nothing that is noted', () => {
  const place = createPlace();
  const noted = { box: boxAt(place, 0), rounds: 5, notes: 'half a grain up', lot: 'Varget' };
  const { question, answers } = boxesQuestion(place, [noted])!;
  expect(question.message).toMatch(/“Varget” reads like another powder.*Your note says “half a grain up”/s);
  const answered = { ...place, snapshot: { ...place.snapshot, answers } };
  expect(boxesQuestion(answered, [{ ...noted, notes: '' }])).toBeNull();
});

test.each([
  '2x gegooi',
  'twee skeppies',
  'bo maksimum gelaai',
  'oor maks',
  'dis die warm een',
  'heiße Ladung',
  'ngifake kakhulu',
  'kabili',
  'dva grejna više',
  'zapravo tri grama',
  'malo više praha',
  'duplo',
  'to i alle',
  '2 in the cases',
  'to the shoulder',
  'bis Hülsenmund',
  'Proppenvolle Hülsen',
  '2',
  'limpar o cano antes',
])('“%s” is asked about once, whichever language it is', (notes) => {
  const place = createPlace();
  const box = boxAt(place, 0);
  const asked = boxesQuestion(place, [{ box, rounds: 5, notes }])!;
  expect(asked.question).toMatchObject({
    title: 'Is it 41 gr Kestrel N 150 in each round?',
    message: `Your note says “${notes}”. The box counts as the same powder lot as the others.`,
  });
  const answered = { ...place, snapshot: { ...place.snapshot, answers: asked.answers } };
  expect(boxQuestion(answered, box, { rounds: 5, notes })).toBeNull();
  // Small talk costs one question, and what tells of more powder one each time.
  expect(boxQuestion(answered, box, { rounds: 5, notes: `${notes}, lekker geskiet` })).toBeNull();
  expect(boxQuestion(answered, box, { rounds: 5, notes: `${notes}, nog 2 gr meer` })).not.toBeNull();
});

test.each([
  '',
  'Cases trimmed to 44.4, annealed',
  'neck tension 0.05 mm',
  'new brass',
  'CCI BR2 primers, lot 4711',
  'Loaded on Sunday in the garage',
  'getrim tot 44.4',
  'Hülsen geglüht und auf 44,4 gekürzt',
  'neue Hülsen',
  'Halsspannung 0,05 mm',
  'Zündhütchen Los 12',
  'am Samstag im Keller geladen',
  'all good',
  'Dad did these',
  '5 by Dad',
  'brass 4x fired',
  'loaded on 29 December',
  'Neck sized only',
  'Full length sized, light crimp',
  'CCI 200, Fielding brass, COAL 71.1',
  'mit CCI 200',
  'Matrize nachgestellt',
  'Setzmatrize höher gestellt',
  'New batch for Saturday',
  'Lapua, 4th firing',
  'Manual: start 37.5 gr, max 42.5 gr',
  'Kestrel N 150 lot 7, 140 Match',
  'Base to ogive 57.42',
  '57,42 bis zur Ogive',
  'lands at 57.95',
  'Magazin max 71,5',
  'Laut Hersteller 37 bis 42.5 gr',
  'Loaded with Dad, weather was hot',
  '50 Schuss geladen, Waage mit 20 g geprüft',
  'lot de poudre 1123',
  '0.02 gr scale',
  'Waage auf 0,02 gr genau',
  'Alle Ladungen einzeln gewogen',
  'Loaded 12 December',
  'Runout < 0.05 mm',
])('“%s” hints at no other charge, and needs no question, however near to its maximum that is', (notes) => {
  const atMaximum = createPlace([ladder(['42.5'])]);
  expect(questionOn(notes)).toBeNull();
  expect(boxQuestion(atMaximum, boxAt(atMaximum, 0), { rounds: 5, notes })).toBeNull();
});

test.each([
  ['±0,1 gr', false],
  ['+/- 0.1 gr', false],
  ['all within 0.2 gr', false],
  ['trickled in 0.1 gr steps', false],
  ['0,2 gr mehr', true],
  ['+0.2 gr', true],
  ['dos décimas de gr arriba', true],
  ['±0.2 gr extra', true],
  ['scale 0.2 gr over', true],
])('“%s” on a box of rounds at their maximum tells of more than that: %s', (notes, isMore) => {
  const atMaximum = createPlace([ladder(['42.5'])]);
  const question = boxQuestion(atMaximum, boxAt(atMaximum, 0), { rounds: 5, notes });
  expect(question?.isDestructive ?? false).toBe(isMore);
  expect(question?.message.includes('take them apart') ?? false).toBe(isMore);
  expect(questionOn(notes) !== null).toBe(isMore);
});

test('a charge that was typed with a comma is told as all others are', () => {
  const place = createPlace([ladder(['41,5'])]);
  const asked = boxQuestion(place, boxAt(place, 0), { rounds: 5, notes: '43 gr' });
  expect(asked?.title).toBe('Is it 41.5 gr Kestrel N 150 in each round?');
  expect(asked?.message).toContain('42.5 gr is the most');
});

test('a powder or bullet that may take less is told with both charges, for one box, for several and of their run', () => {
  const place = createPlace();
  const notes = 'Kestrel was out, took Harrier';
  const told = /“Harrier” is written here, .* 41\.2 gr is published: do not load or fire 42 gr/;
  const asked = { message: expect.stringMatching(told), isDestructive: true, isCancelFirst: true };
  expect(questionOn(notes, 2)).toMatchObject({ title: 'Is it 42 gr Kestrel N 150 in each round?', ...asked });

  expect(questionOn('150 was out, took M2208')?.message).toMatch(
    /39 gr is published: do not load or fire 41 gr/,
  );

  const boxes = [0, 1, 2].map((at) => ({ box: boxAt(place, at), rounds: 5, notes: '' }));
  const title = 'Is it 41 gr to 42 gr Kestrel N 150 in each round?';
  const noted = boxes.map((box, at) => ({ ...box, notes: ['a scoop', '', notes][at]! }));
  const ofSeveral = boxesQuestion(place, noted)!;
  expect(ofSeveral).toMatchObject({ notes: ['a scoop', notes], question: { title, ...asked } });
  expect(ofSeveral.question.message).toMatch(/^42 gr .*: Your note says “Kestrel was out, took Harrier”/);
  expect(boxesQuestion(place, boxes, ['Frost', notes])).toMatchObject({
    notes: [notes],
    question: { title, ...asked },
  });

  const atMaximum = createPlace([ladder(['42.5'])]);
  const heavier = { rounds: 5, notes: '140s were out, seated Karoo 150s' };
  expect(boxQuestion(atMaximum, boxAt(atMaximum, 0), heavier)?.message).toMatch(
    /“150s” .* 42\.5 gr as the most .* A heavier bullet takes less powder\./,
  );
});

test('what was written of a whole run is asked about where its boxes are confirmed, one or all', async () => {
  const phone = await phoneWithRun();
  const { do: does, place, getState } = await phone.start();
  await does.createBatches();
  const { step, run } = requirePlace('run', place());
  const written = { ...run, notes: 'fyldte 1 gr ekstra i alle' };
  expect(wordsOfRun(run, step)).toEqual([]);
  expect(wordsOfRun({ ...written, label: 'Frost' }, step)).toEqual(['Frost', written.notes]);
  // What the app adds to the name of a repeat is none of its owner's words.
  const repeats = [`${run.label} - exact repeat`, `${run.label} - additional sample 2 - exact repeat`];
  expect(repeats.flatMap((label) => wordsOfRun({ ...run, label }, step))).toEqual([]);
  expect(wordsOfRun({ ...run, label: 'Frost - exact repeat' }, step)).toEqual(['Frost']);

  const boxes = getState().snapshot.developmentBatches.map((box) => ({ box, rounds: 5, notes: '' }));
  const askedOf = (loaded: typeof boxes) =>
    boxesQuestion(requirePlace('run', place()), loaded, wordsOfRun(written, step));
  const message = `Your note says “${written.notes}”.`;
  expect(askedOf(boxes)).toMatchObject({
    notes: [written.notes],
    question: { title: expect.stringMatching(/^Is it 41 gr to 42 gr .* in each round/), message },
  });
  const [first] = boxes;
  const confirm = expect.stringContaining(`YES, ${first!.box.plannedQuantity!.enteredText} GR`);
  expect(askedOf([first!])?.question).toMatchObject({ message, confirm });
  expect(askedOf(boxes.map((box) => ({ ...box, rounds: 0 })))).toBeNull();
});

test('whoever has answered for a note isn’t asked again of the same rounds, until another maximum is known', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState } = await phone.start();
  const { safetyEnvelope } = place().revision!;
  await does.createBatches();
  const boxes = () => getState().snapshot.developmentBatches;
  const notes = 'a heaped scoop each';
  const asked = (rounds: number, words = notes) => {
    const [box] = boxes();
    return boxQuestion(requirePlace('run', place()), box!, { rounds, notes: words }) !== null;
  };
  expect(asked(5)).toBe(true);
  const all = boxes().map((box) => ({ box, rounds: 5, notes }));
  const together = boxesQuestion(requirePlace('run', place()), all)!;
  expect(together.notes).toEqual(boxes().map(() => notes));
  expect(together.question.message.match(/^.+: Your note says/gm)).toHaveLength(boxes().length);
  const noted = all.map((each, i) => (i === 1 ? each : { ...each, notes: '' }));
  expect(boxesQuestion(requirePlace('run', place()), noted)?.question.message).toMatch(
    /^4[12](\.5)? gr .*: Your/,
  );

  await does.confirmBatch(boxes()[0]!.id, 5, notes);
  expect([asked(5), asked(4), asked(6), asked(5, 'two scoops')]).toEqual([false, false, true, true]);
  expect([asked(5, 'A heaped scoop, each.'), asked(5, `${notes}, and one more`)]).toEqual([false, true]);
  goTo(planRoute(place().revision!));
  await does.commitRevision(
    { safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('42.2') } },
    'Lower',
  );
  goTo(runRoute(phone.run));
  expect(asked(5)).toBe(true);
});

test.each([
  [3, 45, true],
  [3, 41, true],
  [3, 5, false],
  [3, 0, false],
  [3, 100, false],
  [40, 41, false],
])(
  'of %i planned rounds of 41 gr, %i are typed: whether that is a charge is asked: %s',
  (intendedRounds, rounds, isAsked) => {
    const place = createPlace();
    const question = boxQuestion(place, { ...boxAt(place, 0), intendedRounds }, { rounds, notes: '' });
    expect(question?.title).toBe(isAsked ? `Are there ${rounds} rounds in this box?` : undefined);
  },
);

test('boxes above a maximum that was noted in the cabinet are asked about once, by the greatest charge', () => {
  const place = createPlace();
  const noted = {
    list: 'components',
    recordId: 'part-1',
    place: 'the part “Kestrel N 150”',
    words: 'max 41.2 gr',
  };
  const rounds = { powder: 'Kestrel N 150', cartridge: '', bullet: '', bulletWeightGrains: 0 };
  const boxes = [0, 1, 2].map((at) => ({ box: boxAt(place, at), rounds: 5, notes: '' }));
  const asked = (answers: readonly string[]) =>
    boxesQuestion(
      { ...place, snapshot: { ...place.snapshot, answers, notedMaxima: [{ ...noted, ...rounds }] } },
      boxes,
    );
  const { question, answers } = asked([])!;
  expect(question.message).toMatch(
    /^“max 41\.2 gr” is noted at the part “Kestrel N 150”\. Is 42 gr right for [^?]*\?$/,
  );
  expect(asked(answers)).toBeNull();
  // Whoever has said so when the plan was saved isn't asked at its boxes.
  const snapshot = { ...place.snapshot, notedMaxima: [{ ...noted, ...rounds }] };
  const ofPlan = aboveNotedQuestion({ ...place, snapshot }, place.revision)!;
  expect(ofPlan.question.message).toBe(question.message);
  expect(ofPlan.question.confirm).toBe('42 GR IS RIGHT, NOT 41.2 GR');
  expect(asked(ofPlan.answers)).toBeNull();
});

test('boxes are asked about every noted maximum at once, also one at their rifle that names no powder', () => {
  const place = createPlace();
  const noted = { powder: '', cartridge: '', bullet: '', bulletWeightGrains: 0 };
  const notedMaxima = [
    {
      ...{ ...noted, powder: 'Kestrel N 150', list: 'components', recordId: 'part-1' },
      ...{ place: 'the part “Kestrel N 150”', words: 'max 41.2 gr' },
    },
    {
      ...{ ...noted, isForAny: true, list: 'rifles', recordId: rifle.id },
      ...{ place: 'the rifle “Ridge”', words: 'Max 41.6 gr here' },
    },
  ];
  const asked = (answers: readonly string[]) =>
    boxesQuestion({ ...place, snapshot: { ...place.snapshot, answers, notedMaxima } }, [
      { box: boxAt(place, 2), rounds: 5, notes: '' },
    ]);
  const { question, answers } = asked([])!;
  expect(question.message.match(/“[^”]*” is noted at/g)).toEqual([
    '“max 41.2 gr” is noted at',
    '“Max 41.6 gr” is noted at',
  ]);
  expect(question.message).toMatch(/“Max 41\.6 gr” is noted at the rifle “Ridge”\. Is 42 gr right for /);
  expect(asked(answers)).toBeNull();
});

test('several powders are told with their points, and never as one charge', () => {
  const step = ladder(['Kestrel N 150', 'Harrier', 'Harrier'], { variable: 'powder' });
  const testPoints = step.testPoints.map((point, i) => ({
    ...point,
    powder: {
      name: String(point.value),
      charge: charge(['42.1', '41', '41.8'][i]!),
      publishedStartCharge: null,
      publishedMaxCharge: charge('43'),
    },
  }));
  const place = createPlace([{ ...step, testPoints }]);
  const rounds = roundCharges(place.revision, place.step);
  const each = '42.1 gr Kestrel N 150 at point 1, 41 gr to 41.8 gr Harrier at points 2 and 3';
  expect(withCharges('ALL LOADED', rounds)).toBe(`ALL LOADED: ${each.toUpperCase()}`);
  expect(withCharges('ALL LOADED', rounds.slice(1))).toBe(
    'ALL LOADED: 41 GR TO 41.8 GR HARRIER IN EACH ROUND',
  );
  const boxes = [0, 1, 2].map((at) => ({ box: boxAt(place, at), rounds: 5, notes: '' }));
  const asked = boxesQuestion(place, boxes, ['dads tin'])!;
  expect(asked.question.title).toBe(`Is it ${each}?`);
  // Whoever has answered for all isn't asked at each box.
  const answered = { ...place, snapshot: { ...place.snapshot, answers: asked.answers.slice(0, 1) } };
  expect(boxesQuestion(answered, boxes.slice(1, 2), ['dads tin'])).toBeNull();
});
