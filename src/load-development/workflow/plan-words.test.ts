/*
 * Runs small plan snapshots through publishedChargesIn and checks which maxima reach other rounds.
 * The table saves one plan's limits in sequence to see when a mistyped maximum is dropped and an
 * earlier one holds. The last test sets a draft beside a saved plan with the same number and
 * checks their order.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { publishedChargesIn } from './published-by-plans';

const { plan, profile, revision } = createReadyPlan();

/** What other rounds are held to, once each of these was saved after the one before it. */
function toldBy(calibre: string, ...limits: [start: string, maximum: string][]): number[] {
  // Each revision has the one before as its parent, so all form one line; without that link the
  // earlier ones would count as versions aside.
  const revisions = limits.map(([start, maximum], i) => ({
    ...revision,
    id: `revision-${i}`,
    revisionNumber: i + 1,
    parentRevisionId: i > 0 ? `revision-${i - 1}` : null,
    safetyEnvelope: {
      ...revision.safetyEnvelope,
      publishedStartCharge: charge(start),
      publishedMaxCharge: charge(maximum),
    },
  }));
  const snapshot = {
    plans: [{ ...plan, activeRevisionId: revisions.at(-1)!.id }],
    profiles: [{ ...profile, rifle: { ...profile.rifle, calibre } }],
    revisions,
  };
  return publishedChargesIn(snapshot).map(({ mostGrains }) => mostGrains);
}

// In a case of known capacity, 4.28 is refused beside its start of 38. For the Wildcat no capacity
// is known, so nothing is compared and 4.28 stays.
test.each<[why: string, calibre: string, limits: [string, string][], told: number[]]>([
  ['a sound maximum', '6.5 Creedmoor', [['38', '42.8']], [42.8]],
  ['a maximum without its point', '6.5 Creedmoor', [['38', '4.28']], []],
  [
    'the sound one that stood there before it',
    '6.5 Creedmoor',
    [
      ['38', '42.8'],
      ['38', '4.28'],
    ],
    [42.8],
  ],
  ['a sound one whose start has lost its point', '6.5 Creedmoor', [['380', '42.8']], [42.8]],
  ['any maximum of a case that nobody knows', '6.5 Wildcat', [['38', '4.28']], [4.28]],
])('other loads are held to no slip of a plan: it has %s', (_, calibre, limits, told) => {
  expect(toldBy(calibre, ...limits)).toEqual(told);
});

test('a number that stands in a draft and in a saved plan is told as the saved one’s', () => {
  const limitedTo = (grains: string) => ({
    ...revision,
    safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(grains) },
  });
  const saved = { ...limitedTo('41'), id: 'saved', planId: 'saved', parentRevisionId: null };
  // The draft's 41 is told only while it is below its own plan's maximum and based on the active
  // revision.
  const told = publishedChargesIn({
    plans: [plan, { ...plan, id: 'saved', title: 'Saved', activeRevisionId: 'saved' }],
    profiles: [profile],
    revisions: [revision, saved],
    begun: [{ ...limitedTo('41'), baseRevisionId: revision.id }],
  });
  // The order matters: the draft's plan is listed first, yet unsaved words come last.
  expect(told.filter(({ mostGrains }) => mostGrains === 41).map((said) => said.plan)).toEqual([
    saved.title,
    `${revision.title}, with your unsaved changes`,
  ]);
});
