/*
 * Checks when `jarOfPlan` asks about a powder that is named only by the label on its jar. A plan
 * for “Blue jar” is set beside changing earlier records, first without that label, then with it,
 * and at last with the answer already kept.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { createReadyPlan } from '../model/testing/plan-fixture';
import { jarOfPlan } from './jar-of-plan';
import { publishedChargesIn } from './published-by-plans';

test('a new plan by the label of a jar asks once whether that was filled again', () => {
  const { plan, profile, revision } = createReadyPlan();
  const planned = (id: string, powderName: string) => ({
    ...revision,
    ...{ id, planId: id, title: id },
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName },
  });
  const own = planned(plan.id, 'Blue jar');
  const others = [planned('lower', 'Norrkrut 204'), planned('earlier', 'Blue jar')];
  // This plan stands in each snapshot. Its maximum is lowered to the start charge, so there is a
  // powder of which the new plan's maximum may be too much.
  const lower = {
    ...others[0]!,
    safetyEnvelope: {
      ...revision.safetyEnvelope,
      publishedMaxCharge: revision.safetyEnvelope.publishedStartCharge,
    },
  };
  const ask = (earlier: typeof others, confirmedChanges: readonly string[] = [], made: object = {}) => {
    const plans = [plan, ...['lower', 'earlier'].map((id) => ({ ...plan, id }))];
    const snapshot = { plans, profiles: [profile], revisions: [lower, ...earlier] };
    const publishedCharges = publishedChargesIn(snapshot);
    const { loads, reloadBatches } = normalizeData(made);
    return jarOfPlan({ plan, snapshot }, own, {
      ...{ loads, reloadBatches, publishedCharges },
      confirmedChanges: [...confirmedChanges],
    });
  };
  // Without an earlier record of the label there is nothing to ask. One load or one batch that
  // bears it is enough.
  expect(ask([])).toBeUndefined();
  for (const kind of ['loads', 'reloadBatches']) {
    expect(ask([], [], { [kind]: [{ id: 'before', powder: 'Blue jar' }] })).toBeDefined();
  }
  const asked = ask([others[1]!])!;
  expect(asked.message).toBe('“Blue jar” stands in earlier records, too. Is the same powder in it now?');
  expect(asked.answers.map(({ keeps }) => keeps.length)).toEqual([0, 1]);
  // The second answer keeps one text. Handed back as a confirmed change, it silences the question.
  expect(ask([others[1]!], asked.answers[1]!.keeps)).toBeUndefined();
});
