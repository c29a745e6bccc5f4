/*
 * Checks that a group limit is labelled and typed in the length unit that goes with the shooting
 * distance, while millimetres are stored.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { createSeenTexts, seenIn } from '../../ui/form/chosen-units';
import { ruleInputsOf } from './rule-inputs';
import { ruleField } from './step-fields';

// Half an inch is 0.5 × 25.4 = 12.7 mm; with metres, 12.5 stays as typed.
test.each([
  ['yd', 'Maximum group mean (in)', '1/2', '12.7'],
  ['m', 'Maximum group mean (mm)', '12.5', '12.5'],
] as const)('whoever shoots at %s enters %s', (distanceUnit, label, typed, stored) => {
  const see = seenIn({ ...createDefaultSettings(), distanceUnit });
  const fields = ruleInputsOf('group_precision_threshold').map((input) => see(ruleField('step', input)));
  const seen = fields.find(({ field }) => field.label === label)!;
  expect(createSeenTexts().entered(seen, 'limit', typed)).toBe(stored);
});
