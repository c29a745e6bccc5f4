/*
 * Checks what may still change in a load once it is accepted. Each test opens a new store with an
 * analysis, a decision and one load of its own, then saves a variant of that load under the same
 * decision, either as pulled from the server or as made here. The held helper reads the loads
 * together with the outstanding commands, so that a test sees both sides of a save at once.
 */
import { expect, test } from 'vitest';
import { type AcceptedLoadEntry, resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { charge, ladder } from '../../model/testing/plan-fixture';
import { PULLED } from '../tables/handle';
import { openPlannedStore } from '../testing/open-store';

type Words = Partial<AcceptedLoadEntry>;

/** A phone with a load of a test that left the charge to the owner. */
async function openAcceptedLoad() {
  const step = ladder(['56', '56.5'], { variable: 'cbto_mm', kind: 'seating_depth' });
  const { repository, profile, revision } = await openPlannedStore({ step });
  const analysis = analysisWithCandidate(revision, revision.steps[0]!.testPoints[0]!.id);
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  });
  // The order matters: saving a load of this phone looks up its decision and analysis in the store
  // and refuses it if either is absent.
  await repository.saveAnalysis(analysis);
  await repository.saveDecision(decision);
  const loadOf = (words: Words) =>
    resolveAcceptedLoad({
      ...{ profile, revision, analysis, decision, name: 'Match load', powderCharge: charge('41.8') },
      ...words,
    });
  const own = loadOf({});
  await repository.saveAcceptedLoad(own);
  return {
    repository,
    loadOf,
    own,
    /** What the phone holds of it, and what the server is still to hear. */
    async held() {
      const outbox = await repository.listOutstandingOutbox();
      return {
        loads: (await repository.loadSnapshot()).acceptedLoads,
        untold: outbox.filter(({ entityType }) => entityType === 'accepted_load').length,
      };
    },
  };
}

test('the words that the server heard first take the place of this phone’s, which are told no more', async () => {
  const { repository, loadOf, held } = await openAcceptedLoad();
  // Name, comments, notes and date differ, and the charge is written “41,80” instead of “41.8”.
  // None of that makes it another recipe, so the pulled load is accepted.
  const theirs = loadOf({
    name: 'Winter load',
    comments: 'Calm',
    recipeNotes: 'Clean necks',
    powderCharge: charge('41,80'),
    acceptedAt: '2030-01-01T00:00:00.000Z',
  });
  expect((await held()).untold).toBe(1);
  // The first round replaces the stored load and withdraws its command. In the second the payload
  // equals the stored one, so the save returns early and nothing may move.
  for (const _ of ['first', 'shown again']) {
    await repository.saveAcceptedLoad(theirs, PULLED);
    expect(await held()).toEqual({ loads: [theirs], untold: 0 });
  }
});

// The first two come from the server and are refused for their recipe. The third keeps the recipe
// and is refused all the same, because only a pulled load may bring new words.
test.each<[string, Words, typeof PULLED | undefined, string]>([
  ['another charge', { powderCharge: charge('41.9') }, PULLED, 'with another recipe'],
  ['another lot of powder', { powderLotId: 'lot-2' }, PULLED, 'with another recipe'],
  ['other words from here', { name: 'Winter load' }, undefined, 'cannot be changed.'],
])('a load stays as it was accepted: %s', async (_, words, options, refusal) => {
  const { repository, loadOf, own, held } = await openAcceptedLoad();
  await expect(repository.saveAcceptedLoad(loadOf(words), options)).rejects.toThrow(refusal);
  expect(await held()).toEqual({ loads: [own], untold: 1 });
});
