/*
 * Runs `settleRifle` on an in-memory document and answers its dialogs from a script, to check
 * which questions an edit of a rifle raises and what each answer leaves of its velocities, maxima,
 * barrels and zero. `saved` carries out one such edit: it presses the scripted buttons, applies
 * the settlement and then writes the typed fields. It returns the titles asked, the verdict on the
 * load's velocity and access to the document. Tests with several edits pass the rifle of one
 * result on to the next call, so the steps must run in order.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { knownInAccount } from '../charges/known-charge';
import { withMaximumOfBook } from '../charges/published/entered-maximum';
import { withMaximumOfRifle } from '../charges/published/maximum-of-rifle';
import type { LoadProfile, RifleProfile } from '../record-types';
import { memoryDocuments } from '../testing/memory-documents';
import { openVelocity } from '../velocity/open-velocity';
import { stillHasBarrel } from './barrel';
import { settleRifle } from './settle-rifle';

/**
 * The stored state before an edit. Its 510 mm and its date in May are what later lengths and June
 * dates are compared with.
 */
const RIFLE = {
  id: 'r',
  name: 'Varmint',
  caliber: '.223 Rem',
  barrelLengthMm: 510,
  twistInches: 8,
  updatedAt: '2026-05-01T00:00:00.000Z',
} as RifleProfile;
/**
 * `rifleId` and `cartridge` have to agree with `RIFLE`: `settleLoads` holds a load in doubt only
 * if it belongs to the rifle and bears its former cartridge name.
 */
const LOAD = {
  ...{ id: 'l', rifleId: 'r', name: 'Match', cartridge: '.223 Rem', bullet: 'Match' },
  ...{
    muzzleVelocityFps: 3153,
    createdAt: '2026-05-01T00:00:00.000Z',
    updatedAt: '2026-05-01T00:00:00.000Z',
  },
} as LoadProfile;
/**
 * Changes cartridge and length at once (510 to 515 mm), so that both `settleLoads` and
 * `settleBarrel` may have something to ask.
 */
const WYLDE = { caliber: '.223 Wylde', barrelLengthMm: 515 };

/** Whether the load’s velocity is said to be another barrel’s once its rifle is saved so, with the questions that this took. */
function saved(
  change: Partial<RifleProfile>,
  answers: readonly string[],
  rifle: Partial<RifleProfile> = {},
  load: Partial<LoadProfile> = {},
  { latest, update } = memoryDocuments({
    rifles: [{ ...RIFLE, ...rifle }],
    loads: [{ ...LOAD, ...load }],
  }),
) {
  // Titles are kept in the order of asking, including those of questions that get no answer.
  const asked: string[] = [];
  const [stored] = latest().rifles as [RifleProfile];
  const show = ({ title, buttons = [] }: DialogRequest) => {
    // `push` returns the new length, so the first question takes `answers[0]`, the second
    // `answers[1]`. Past the end the answer is undefined, no label equals it and nothing is
    // pressed: the settlement then stops there and the document stays unsaved.
    const answer = answers[asked.push(title) - 1];
    buttons.find(({ label }) => label === answer)?.onPress?.();
  };
  // `settleRifle` gets the whole rifle as typed, while the document still has the stored one. The
  // callback may never run, as after KEEP EDITING.
  settleRifle({ show }, latest(), { ...stored, ...change }, (settled) =>
    update((document) => {
      // The settlement works on the rifle as it was stored, since it has to note former values.
      // The typed fields are laid over its result afterwards and win, and an `updatedAt` in
      // `change` replaces the default of June 1.
      const { rifles, ...others } = settled(document);
      return {
        ...others,
        rifles: rifles.map((each) => ({ ...each, updatedAt: '2026-06-01T00:00:00.000Z', ...change })),
      };
    }),
  );
  const isOfFormerBarrel = openVelocity(latest().loads[0]!, latest())?.aloud.doubt === 'former barrel';
  return { asked, isOfFormerBarrel, latest };
}

/** The most that its owner’s book gives for the load, 24.5 gr of which is for this rifle alone. */
const mostFor = (document: LocalData): number | undefined =>
  knownInAccount(document.loads[0]!, document).published?.mostGrains;

// The last column is the maximum in grains that holds after saving: 24 is the book's for all
// rifles, 24.5 the one for this rifle alone. A corrected length leads to no second question,
// because without a new barrel nothing puts that maximum in doubt.
test.each([
  [{ name: 'Sauer 202' }, ['Is this another rifle?'], ['ANOTHER RIFLE'], 24],
  [{ name: 'Sauer 202' }, ['Is this another rifle?'], ['THE SAME RIFLE'], 24.5],
  [
    { barrelLengthMm: 600 },
    ['Is this a new or shortened barrel?', 'Does its own maximum still hold?'],
    ['IT WAS CHANGED', 'NO, AS FOR ALL OTHERS'],
    24,
  ],
  [{ barrelLengthMm: 600 }, ['Is this a new or shortened barrel?'], ['ONLY THE RECORD WAS WRONG'], 24.5],
  [{ notes: 'Cleaned' }, [], [], 24.5],
])(
  'a rifle that becomes %j begins without what its book gives the former one alone',
  (change, asked, answers, most) => {
    const made = { ...LOAD, powder: 'Kestrel 40', bulletWeightGrains: 69 };
    const opened = memoryDocuments({ rifles: [RIFLE], loads: [made] });
    opened.update(withMaximumOfBook(made, 24));
    opened.update(withMaximumOfRifle(made, 24.5));
    // Shows that 24.5 holds before the edit, so that a 24 further down can only come from the
    // saving.
    expect(mostFor(opened.latest())).toBe(24.5);
    const saving = saved(change, answers, {}, {}, opened);
    expect(saving.asked).toEqual(asked);
    expect(mostFor(saving.latest())).toBe(most);
    // Both a new barrel and another rifle end the velocity's barrel. The pattern finds ANOTHER
    // RIFLE and IT WAS CHANGED, but not THE SAME RIFLE or NO, AS FOR ALL OTHERS.
    expect(saving.isOfFormerBarrel).toBe(answers.some((answer) => /ANOTHER|CHANGED/.test(answer)));
  },
);

/**
 * Has to equal the button's label exactly, which `askWhetherChanged` builds from the typed
 * cartridge in capitals.
 */
const ALWAYS = 'IT ALWAYS FIRED .223 WYLDE';

test.each([
  [[ALWAYS, 'ONLY THE RECORD WAS WRONG'], false],
  [[ALWAYS, 'IT WAS CHANGED'], true],
])(
  'whoever corrects a barrel’s cartridge and length together is asked about both: %s',
  (answers, isOther) => {
    const { asked, isOfFormerBarrel } = saved(WYLDE, answers);
    // No "Never .223 Rem?" comes in between: these two names may mean one cartridge, so a single
    // press is enough. The length is still asked about, as a corrected name says nothing of it.
    expect(asked).toEqual(['Was this rifle changed?', 'Is this a new or shortened barrel?']);
    expect(isOfFormerBarrel).toBe(isOther);
  },
);

test('whoever gives a rifle another barrel for another cartridge has said all there is of it', () => {
  // The length differs here too, by 5 mm, but the first answer already settles that the barrel is
  // another one.
  expect(saved(WYLDE, ['IT WAS CHANGED']).asked).toEqual(['Was this rifle changed?']);
});

test('a barrel whose name was taken away is still on when its cartridge gets its true name', () => {
  // Only the cartridge is changed, not the length as in `WYLDE`, so the one answer is enough.
  const unnamedBarrel = { part: 'first', published: '' };
  expect(saved({ caliber: '.223 Wylde' }, [ALWAYS], { unnamedBarrel, isRebarrelled: true })).toMatchObject({
    isOfFormerBarrel: false,
  });
});

test.each([
  ['IT WAS NEVER CHANGED', false],
  ['IT IS ANOTHER ONE', true],
])('a length that is put back may be that of the barrel that was always on: %s', (answer, isOther) => {
  const until = '2026-05-10T00:00:00.000Z';
  // The record went from 510 to 515 mm on May 10 and took the 510 mm for a former barrel. The load
  // is from May 1, so whether its velocity still counts depends on whether that change was real.
  const mistyped = {
    barrelLengthMm: 515,
    formerBarrels: [{ part: '', published: '', barrelLengthMm: 510, twistInches: 8, until }],
    remountedAt: until,
  };
  const { asked, isOfFormerBarrel } = saved(
    { barrelLengthMm: 510 },
    ['ONLY THE RECORD WAS WRONG', answer],
    mistyped,
  );
  expect(asked).toEqual(['Is this a new or shortened barrel?', 'Was the barrel ever changed?']);
  expect(isOfFormerBarrel).toBe(isOther);
});

test.each([
  ['IT WAS NEVER OFF', undefined],
  ['IT WAS OFF', '2026-06-02T00:00:00.000Z'],
])(
  'a barrel that was chosen by mistake and taken back leaves the zero as it was: %s',
  (answer, remountedAt) => {
    // One date serves for the attachment and for the edit, so the expected `remountedAt` of June 2
    // is the day on which the own barrel was chosen again.
    const withPart = (componentId: string, day: number) => {
      const updatedAt = `2026-06-0${day}T00:00:00.000Z`;
      return { componentAttachments: [{ componentId, role: 'barrel', attachedAt: updatedAt }], updatedAt };
    };
    const own = { ...RIFLE, ...withPart('own', 0) } as RifleProfile;
    const wrong = saved(withPart('wrong', 1), [], own);
    const back = saved(withPart('own', 2), [answer], wrong.latest().rifles[0]);
    // Choosing the wrong barrel asks nothing. Only the way back does, since only then can the
    // first change have been a mistake.
    expect([...wrong.asked, ...back.asked]).toEqual(['Was this barrel ever off?']);
    const [rifle] = back.latest().rifles as [RifleProfile];
    expect(rifle.remountedAt).toBe(remountedAt);
    // Holds for both answers: a barrel that was off is still the same barrel, and only the time of
    // its mounting differs.
    expect(stillHasBarrel(own, rifle)).toBe(true);
    // Nor does the next change of the record find another barrel there.
    const noted = saved({ notes: 'Cleaned.', updatedAt: '2026-06-03T00:00:00.000Z' }, [], rifle);
    expect(noted.latest().rifles[0]?.remountedAt).toBe(remountedAt);
  },
);

test('a barrel that was never changed keeps all lengths that its record ever said', () => {
  const until = '2026-05-10T00:00:00.000Z';
  const former = { part: '', published: '', barrelLengthMm: 510, wrongLengthsMm: [400], until };
  const { latest } = saved({ barrelLengthMm: 510 }, ['ONLY THE RECORD WAS WRONG', 'IT WAS NEVER CHANGED'], {
    barrelLengthMm: 650,
    formerBarrels: [former],
  });
  const [rifle] = latest().rifles as [RifleProfile];
  const shotWith = (barrelLengthMm: number) => stillHasBarrel({ ...RIFLE, barrelLengthMm }, rifle);
  // 400 comes from the former barrel's wrong lengths, 510 is typed now and 650 was stored until
  // now. The record never said 700, so that remains another barrel.
  expect([400, 510, 650, 700].map(shotWith)).toEqual([true, true, true, false]);
});

test('a slip of the record that was corrected once doesn’t hide the next barrel, though that has this very length', () => {
  // The record once said 650 by mistake for a barrel of 510 mm. A real barrel of 650 mm must not
  // be taken for that old slip.
  const corrected = { correctedLength: { mm: 510, wrongMm: [650] } };
  const { latest } = saved({ barrelLengthMm: 650 }, ['IT WAS CHANGED'], corrected);
  const [rifle] = latest().rifles as [RifleProfile];
  // Lies between the two edits of June 1 and June 3, so the velocity belongs to the 650 mm barrel
  // and must be a former one's once 510 is back.
  const velocityAt = '2026-06-02T00:00:00.000Z';
  const back = { barrelLengthMm: 510, updatedAt: '2026-06-03T00:00:00.000Z' };
  expect(saved(back, ['IT WAS CHANGED'], rifle, { velocityAt })).toMatchObject({
    asked: ['Is this a new or shortened barrel?'],
    isOfFormerBarrel: true,
  });
});

const CHANGED = ['IT WAS CHANGED'];
/**
 * The second answer is needed because the record had said that length before, which raises the
 * question whether the barrel was ever changed.
 */
const TAKEN_BACK = ['ONLY THE RECORD WAS WRONG', 'IT WAS NEVER CHANGED'];

test.each<[whose: string, slip: [barrelLengthMm: number, answers: string[]][]]>([
  ['the next barrel', []],
  [
    'both barrels',
    [
      [650, CHANGED],
      [510, TAKEN_BACK],
    ],
  ],
])('a slip in the record of %s, once taken back, makes no former barrel of the one that is on', (_, slip) => {
  let rifle = RIFLE;
  // Both cases end with 650, 510, 650, where the 510 is the slip. The second case puts another
  // slip before it, 650 and back to 510, during the first barrel's time.
  const steps = [...slip, [650, CHANGED], [510, CHANGED], [650, TAKEN_BACK]] as typeof slip;
  const isOfFormer = steps.map(([barrelLengthMm, answers], i) => {
    const change = { barrelLengthMm, updatedAt: `2026-06-0${i + 1}T00:00:00.000Z` };
    const { isOfFormerBarrel, latest } = saved(change, answers, rifle);
    [rifle] = latest().rifles as [RifleProfile];
    return isOfFormerBarrel;
  });
  // Each step judges a fresh copy of the May load, made at 510 mm. The first case thus expects
  // true, false, true: its velocity is a former barrel's just where the record says 650.
  expect(isOfFormer).toEqual(steps.map(([mm]) => mm === 650));
});

test.each<
  [change: Partial<RifleProfile>, answers: string[], zeroDistanceM: number, loads?: Partial<LoadProfile>]
>([
  [{ zeroDistanceM: 200 }, ['KEEP EDITING'], 100],
  [{ zeroDistanceM: 200 }, ['IT IS ZEROED THERE'], 200],
  // The same zero in yards, a record that is only being filled in, and a scope that was never zeroed here.
  [{ zeroDistanceM: 100.6 }, [], 100.6],
  [{ zeroDistanceM: 200 }, [], 200, { rifleId: 'other' }],
  [{ zeroDistanceM: 200, scope: 'Longview' }, [], 200],
])('a number that is typed turns no scope: %j, answered by %j', (change, answers, zeroDistanceM, load) => {
  const zeroed = { zeroDistanceM: 100, scope: 'Ridge', componentAttachments: [] };
  const { asked, latest } = saved(change, answers, zeroed, load);
  // As many questions as answers are expected, so rows with an empty list must save without
  // asking. `\s` also matches a no-break space between number and unit.
  expect(asked).toEqual(answers.map(() => expect.stringMatching(/^Is the scope zeroed at 200\sm\?$/)));
  expect(latest().rifles[0]?.zeroDistanceM).toBe(zeroDistanceM);
});
