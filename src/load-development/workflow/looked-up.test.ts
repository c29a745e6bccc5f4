/*
 * Checks when the limits of a plan fall into doubt because a powder, cartridge or bullet was
 * corrected after they were entered, and what ends that doubt. Most tests start a workbench on a
 * prepared phone, pass it new cabinet records through `hear`, and read the doubt from the place
 * that is open at that moment. Saying that limits hold, or entering a maximum anew, must end the
 * doubt, while other edits leave it standing. Two tests need no workbench: one calls
 * `limitsInDoubt` with revisions of its own, the other merges two versions of a plan.
 */
import { expect, test } from 'vitest';
import { asSameBullet } from '../../records/charges/names/bullet-question';
import { powderQuestion } from '../../records/charges/names/powder-question';
import { answersLookedUp } from '../../records/charges/published/looked-up';
import { powderNames } from '../../records/charges/published/names-of-parts';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { lineOf } from '../../records/charges/published/statement-of';
import type { ComponentRecord } from '../../records/record-types';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { completeVersion, saySame } from '../store/sync/server-versions';
import { requirePlace } from '../workbench/place';
import { planRoute, runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { saysYes } from '../workbench/testing/says-yes';
import { doubtOfLimits } from './limits';
import { limitsInDoubt } from './looked-up';
import { maximaIn } from './plan-words';
import { publishedChargesIn } from './published-by-plans';
import { noticeOfCharges } from './still-published';

/**
 * The former name comes first in `names` and today’s last, so a plan that still says the former
 * one can be matched to this record. The cast skips members that these tests never fill in.
 */
const part = (categoryCode: string, id: string, name: string, former: string) =>
  ({ id, categoryCode, name, names: [former, name], values: [] }) as unknown as ComponentRecord;

const heard = (parts: ComponentRecord[]) => ({ parts, powders: powderNames(parts) });

/**
 * The answer always says that both names are one cartridge. What is spread after it decides the
 * case: with `isCorrection` or `renamed` the limits are doubted, while two names for one cartridge
 * leave them alone.
 */
const rifleOf = (caliber: string, answer: object) => ({
  rifles: [
    {
      id: 'rifle-1',
      name: 'Ridge rifle',
      caliber,
      cartridgeAnswers: [{ names: ['6.5 mm', caliber] as [string, string], isSame: true, ...answer }],
    },
  ],
});

// The last column is the name that the doubt must give, or null where the change is no more than a
// missing maker or a slip of spelling. A bullet is named with its weight, so a corrected weight
// alone gives “155 gr Match”.
test.each([
  ['a powder', heard([part('powder', 'tin', 'Kestrel N 140', 'Kestrel N 150')]), 'Kestrel N 140'],
  ['a powder without its maker', heard([part('powder', 'tin', 'N 150', 'Kestrel N 150')]), null],
  ['a powder with a slip', heard([part('powder', 'tin', 'Kestrell N 150', 'Kestrel N 150')]), null],
  ['a bullet', heard([part('projectile', 'fielding-140', 'Hunter', 'Match')]), '140 gr Hunter'],
  ['a bullet with its maker', heard([part('projectile', 'fielding-140', 'Fielding Match', 'Match')]), null],
  [
    'a bullet’s weight',
    { bullets: [{ rifleId: 'rifle-1', keys: ['load', 'fielding-140'], weightGrains: 155 }] },
    '155 gr Match',
  ],
  ['a cartridge', rifleOf('.308 Win', { isCorrection: true }), '.308 Win'],
  ['a cartridge of nearly one name', rifleOf('6.5x47 Ridge', { renamed: ['load'] }), '6.5x47 Ridge'],
  ['a cartridge with two names', rifleOf('6.5 Ridge', {}), null],
])('limits that were entered before %s was corrected wait for their owner', async (_, told, now) => {
  const phone = await phoneWithRun();
  const workbench = await phone.start(saysYes);
  const { do: does, place, goTo, getState } = workbench;
  // A function, since the place has to be read again after each route, commit and answer.
  const doubt = () => doubtOfLimits(requirePlace('plan', place()))?.now ?? null;
  expect(doubt()).toBeNull();
  workbench.hear(told);
  expect(doubt()).toBe(now);
  // Rounds can be repeated just where nothing is in doubt; otherwise the refusal ends up in
  // `problem`, which is checked below.
  expect(await does.repeatRun()).toBe(now === null);
  if (now === null) return;
  expect(getState().problem).toContain(`before you said that it is for ${now}. Say at the top`);

  // Nobody has compared anything for another revision.
  goTo(planRoute(place().revision!));
  // Saving a new title passes no entered maxima, so nothing counts as looked up and the doubt
  // outlives the new revision.
  expect(await does.commitRevision({ title: 'Winter' }, 'Renamed')).toBe(true);
  expect(doubt()).toBe(now);
  expect(await does.keepLimits()).toBe(true);
  expect(doubt()).toBeNull();
  goTo(runRoute(phone.run));
  expect(await does.repeatRun()).toBe(true);

  // Said of 42.5, it says nothing of 45.
  goTo(planRoute(getState().snapshot.revisions.find(({ title }) => title === 'Winter')!));
  const { safetyEnvelope } = place().revision!;
  const more = { ...safetyEnvelope, publishedMaxCharge: charge('45') };
  // The plan now keeps 42.5 gr under today’s name, but an entry counts for a maximum only if it is
  // at least as high. For 45 gr that leaves the revision’s own entry, made under the former name.
  expect(await does.commitRevision({ safetyEnvelope: more }, 'More')).toBe(true);
  expect(doubt()).toBe(now);
  // Whoever enters a maximum has looked it up by the names of today.
  const entered = maximaIn(place().revision!);
  expect(await does.commitRevision({ safetyEnvelope: more }, 'Again', undefined, entered)).toBe(true);
  expect(doubt()).toBeNull();
});

// One bullet by two names settles the matter whichever maximum was asked about. If they are two,
// the answer counts for this plan only when it was given of the plan’s own line and for Hunter,
// the bullet of today.
test.each([
  ['ONE BULLET BY TWO NAMES', 'its own maximum', null],
  ['ONE BULLET BY TWO NAMES', 'another maximum', null],
  ['THEY ARE TWO, AND IT IS FOR HUNTER', 'its own maximum', null],
  ['THEY ARE TWO, AND IT IS FOR HUNTER', 'another maximum', '140 gr Hunter'],
  ['THEY ARE TWO, AND IT IS FOR MATCH', 'its own maximum', '140 gr Hunter'],
])(
  'whoever has answered “%s” elsewhere, of %s, isn’t asked about a plan’s limits again',
  async (label, of, now) => {
    const { place, hear, getState } = await (await phoneWithRun()).start();
    const [said] = publishedChargesIn(getState().snapshot);
    // “book” stands for a line that isn’t among those of this plan.
    const line = of === 'its own maximum' ? lineOf(said!) : 'book';
    const answers = answersLookedUp([line], ['Match', 'Hunter'], 'BULLET');
    hear({
      ...heard([part('projectile', 'fielding-140', 'Hunter', 'Match')]),
      answers: answers.find((answer) => answer.label === label)!.keeps as string[],
    });
    expect(doubtOfLimits(requirePlace('plan', place()))?.now ?? null).toBe(now);
  },
);

test.each([
  ['powder', part('powder', 'tin', 'Thistle 9', 'Kestrel N 150'), 'NO, IT IS KESTREL N 150'],
  ['bullet', part('projectile', 'fielding-140', 'Hunter', 'Match'), 'IT IS THE SAME BULLET'],
])(
  'whoever has said at a load that two names mean one %s isn’t asked whether its limits hold',
  async (_, renamed, label) => {
    const { place, hear } = await (await phoneWithRun()).start();
    const now = { bullet: 'Hunter', bulletWeightGrains: 140 };
    const answers = [
      ...powderQuestion('Thistle 9', [{ powder: 'Kestrel N 150' }]).answers,
      asSameBullet(now, { ...now, bullet: 'Match' })!,
    ];
    const doubt = () => doubtOfLimits(requirePlace('plan', place()));
    hear(heard([renamed]));
    // The doubt has to exist first, or its absence after the answer would prove nothing.
    expect(doubt()).not.toBeNull();
    hear({ answers: answers.find((answer) => answer.label === label)!.keeps as string[] });
    expect(doubt()).toBeNull();
  },
);

test('limits that were entered before their powder had a name are those of the first one that is named', () => {
  const { profile, plan, revision } = createReadyPlan();
  const of = (powderName: string, revisionNumber: number) => ({
    ...revision,
    id: `revision-${revisionNumber}`,
    revisionNumber,
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName },
  });
  // Names are given newest first: of three, the first gets revision number 3 and the last gets 1.
  // The first is the revision being entered and stays out of the snapshot; the others are saved.
  const doubtOf = (...names: string[]) => {
    const [next, ...saved] = names.map((name, i) => of(name, names.length - i));
    const powders = [
      ['N 140', 'N 150'],
      ['Varget, old tin', 'Varget new tin'],
    ];
    const snapshot = { profiles: [profile], plans: [plan], revisions: saved, powders };
    return limitsInDoubt({ plan, snapshot }, maximaIn(next!))?.now ?? null;
  };
  expect(doubtOf('N 140', '')).toBeNull();
  expect(doubtOf('N 140', 'N 140', '')).toBeNull();
  // The nameless revision takes N 150 from the one saved right after it, not N 140 from the one
  // being entered. Both entries are then for N 150, so N 140 is in doubt.
  expect(doubtOf('N 140', 'N 150', '')).toBe('N 140');
  // Of one powder, there is one line in the book.
  expect(doubtOf('Varget, old tin', 'Varget new tin')).toBeNull();
});

test('what was looked up on either of two phones holds on both', () => {
  const { plan } = createReadyPlan();
  const looked = (powder: string) => ({
    ...plan,
    lookedUp: [{ powder, cartridge: '6.5 mm', bullet: 'Match', bulletWeightGrains: 140, mostGrains: 42.5 }],
  });
  const [ours, theirs] = [looked('N 140'), looked('Harrier 4')];
  // What was looked up doesn’t make two versions differ, so neither phone has to choose; the merge
  // below keeps the entries of both, ours first.
  expect(saySame('plans', ours, theirs)).toBe(true);
  expect(completeVersion('plans', ours, theirs)).toMatchObject({
    lookedUp: [{ powder: 'N 140' }, { powder: 'Harrier 4' }],
  });
  // With nothing to add, the very same object comes back, not a copy.
  expect(completeVersion('plans', ours, plan)).toBe(ours);
});

test('the cabinet hears for which cartridge the limits of a plan were looked up since its rifle was corrected', async () => {
  const { do: does, hear, getState } = await (await phoneWithRun()).start(saysYes);
  const cartridges = () => publishedChargesIn(getState().snapshot).map(({ cartridge }) => cartridge);
  hear(rifleOf('.308 Win', { isCorrection: true }));
  // The correction alone changes nothing here: until the owner says that the limits hold, they are
  // published for the cartridge under which they were entered.
  expect(cartridges()).toEqual(['6.5 mm']);
  expect(await does.keepLimits()).toBe(true);
  expect(cartridges()).toEqual(['.308 Win']);
});

test.each([
  [
    'was a heavier one',
    { bullets: [{ rifleId: 'rifle-1', keys: ['fielding-140'], weightGrains: 155 }] },
    155,
  ],
  ['has another name', heard([part('projectile', 'fielding-140', 'Hunter', 'Match')]), 140],
])('rounds above a maximum stay marked once it is known that their bullet %s', async (_, told, weight) => {
  const { place, hear } = await (await phoneWithRun()).start();
  const rounds = { rifleId: 'rifle-1', cartridge: '6.5 mm', powder: 'N 150' };
  const ofBook = (bullet: string, bulletWeightGrains: number, mostGrains: number): PublishedCharge => ({
    ...{ ...rounds, bullet, bulletWeightGrains, mostGrains },
    ...{ planId: `book ${mostGrains}`, plan: '', isOfBook: true },
  });
  // The notice is read anew after each `hear`, like the doubt below.
  const notice = () => noticeOfCharges(requirePlace('plan', place()));
  const former = ofBook('Match', 140, 41.2);
  hear({ elsewhere: [former] });
  expect(notice()).toContain('41.2 gr as the most');
  // The limits of the plan are those of the former bullet, too.
  hear({ ...told, elsewhere: [former] });
  expect(notice()).toContain('41.2 gr as the most');
  const doubt = () => doubtOfLimits(requirePlace('plan', place()));
  expect(doubt()).not.toBeNull();
  // Once its owner has looked that up for today's, nothing is left to ask.
  hear({ ...told, elsewhere: [former, ofBook(weight > 140 ? 'Match' : 'Hunter', weight, 40.8)] });
  // For the corrected weight the new line is Match at 155 gr, for the new name it is Hunter at 140
  // gr. Its 40.8 gr lies below the former 41.2 gr, so the notice shows which line it follows.
  expect(notice()).toContain('40.8 gr as the most');
  expect(doubt()).toBeNull();
});
