/*
 * Times what is asked and said about powder charges, for a document and a set of plans built once
 * at load. The document takes its published charges from those plans, and its loads use the same
 * list of powders. Cases that follow a change copy a list or the snapshot to give it a new
 * identity, while the redrawn ones pass the same objects again, so the two can be compared.
 */
import { normalizePersonalItemData } from '../../src/document/normalize';
import { createReadyPlan, createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../src/load-development/store/tables/snapshots';
import { saidOfCharges } from '../../src/load-development/workflow/loaded-boxes';
import { publishedChargesIn } from '../../src/load-development/workflow/published-by-plans';
import { seenAboveIn } from '../../src/records/charges/ended-warnings';
import { askedAtLoad } from '../../src/records/charges/load-notices';
import { NO_ROUNDS } from '../../src/records/charges/warned-rounds';
import { BATCHES } from '../../src/reloading/book/rounds-at-hand';
import { atOnce } from '../../src/shared/in-turns';
import { documentOfYears } from '../../src/testing/years';
import type { BenchCase } from '../harness';

// What stands beside charges, for somebody with 50 plans, 100 loads and a maximum in the notes of every third.

const POWDERS = ['N 140', 'N 150', 'N 160', 'Varget', 'H4350', 'RL 16', 'S341', 'Harrier 7'];
const BULLETS = ['Fielding Match', 'Sitka MatchKing', 'SMK', 'Bracken TTSX', 'Oryx'];
const powderOf = (i: number) => POWDERS[i % POWDERS.length]!;

const ready = createReadyPlan([ladder(['41', '41.2', '41.4', '41.6', '41.8', '42', '42.2', '42.4'])]);
const { profile, plan, revision } = ready;
const run = createRun(ready);

/**
 * The first keeps the fixture's own id, so references to that profile still hold; the other four
 * get new ones.
 */
const profiles = BULLETS.map((model, i) => ({
  ...profile,
  id: i === 0 ? profile.id : `profile-${i}`,
  projectile: { ...profile.projectile, model },
}));
/**
 * With the fixture's plan these make 50. The active revision is the one that ends in 9, the last
 * of the ten made below.
 */
const others = Array.from({ length: 49 }, (_, i) => ({
  ...plan,
  id: `plan-${i}`,
  activeRevisionId: `plan-${i} 9`,
  rifleProjectileProfileId: profiles[i % profiles.length]!.id,
}));
/**
 * Makes 490 revisions, each but a plan's first naming the one before as its parent: plan-0 3 has
 * the parent plan-0 2 and the revision number 4.
 */
const revisions = others.flatMap(({ id: planId }, i) =>
  Array.from({ length: 10 }, (_, n) => ({
    ...{ ...revision, planId, id: `${planId} ${n}`, revisionNumber: n + 1 },
    parentRevisionId: n === 0 ? null : `${planId} ${n - 1}`,
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName: powderOf(i) },
  })),
);
const development = {
  ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
  profiles,
  plans: [plan, ...others],
  revisions: [revision, ...revisions],
  runs: [run],
};

const years = documentOfYears();
/**
 * Every third load notes a maximum between 41 and 45: load 0 gets 41, load 3 gets 44, load 6 gets
 * 42. The charge of 40 grains stays below each of them.
 */
const document = normalizePersonalItemData({
  ...years,
  publishedCharges: publishedChargesIn(development),
  loads: years.loads.map((load, i) => ({
    ...load,
    powder: powderOf(i),
    powderChargeGrains: 40,
    notes: i % 3 === 0 ? `book max ${41 + (i % 5)} gr` : load.notes,
  })),
});
const { rifles, confirmedChanges: answers } = document;
const snapshot = { ...development, rifles, answers };
const cards = document.loads.slice(0, 5);

export const cases: BenchCase[] = [
  {
    name: 'charges: what there is to ask at five loads, once another maximum was entered',
    // The copy is made inside the map, so each of the five loads is asked with a list of its own.
    run: () =>
      cards.map((load) =>
        askedAtLoad(load, { ...document, publishedCharges: [...document.publishedCharges] }),
      ),
  },
  {
    name: 'charges: the same, drawn again',
    run: () => cards.map((load) => askedAtLoad(load, document)),
  },
  {
    name: 'charges: which loads and batches of years hold too much, once another maximum was entered',
    run: () =>
      atOnce(
        seenAboveIn(
          { ...document, publishedCharges: [...document.publishedCharges] },
          { batches: { ...NO_ROUNDS, ...BATCHES }, runs: NO_ROUNDS },
        ),
      ),
  },
  {
    name: 'charges: what is said of a run’s rounds, after any save',
    // The new snapshot object holds the same tables, as after a save that left these records
    // alone.
    run: () => saidOfCharges({ plan, revision, snapshot: { ...snapshot } }, run),
  },
  {
    name: 'charges: the same, drawn again',
    run: () => saidOfCharges({ plan, revision, snapshot }, run),
  },
];
