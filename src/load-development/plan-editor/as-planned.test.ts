/*
 * Checks when the instructions and point notes of a plan lead to the question whether each round
 * gets its planned charge, and when they pass in silence. Most cases compare a revision with a
 * copy whose words, powder or maximum differ. Earlier answers go in as bare texts in the third
 * argument or as answers tied to rounds in the fourth, and some of them come from a question asked
 * just before.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from '../templates/built-in';
import { sanitizeWorkflowTemplateSteps } from '../templates/personal';
import { answersOfNotes, asPlannedQuestion } from './as-planned';
import { editingStateOf } from './editing-state';
import { chargeQuestion } from './same-charge-question';
import { addStep, changeStep } from './steps';

test('what is printed with a plan’s charges is asked about once where it may tell of other charges', () => {
  const { revision } = createReadyPlan();
  const withInstructions = (instructions: string) => ({
    ...revision,
    steps: revision.steps.map((step) => ({ ...step, instructions })),
  });
  const written = withInstructions('Alles 1,5 gr höher laden, die Waage geht nach');
  const asked = asPlannedQuestion(revision, written);
  expect(asked?.question.message).toContain('“Alles 1,5 gr höher laden, die Waage geht nach”');
  expect(asked?.mendAt).toBe(`step.${revision.steps[0]!.id}.instructions`);

  const notes = 'a heaped scoop';
  const [step] = revision.steps;
  // The same note stands at each point, so it yields answers for each of these rounds though it is
  // quoted once.
  const testPoints = step!.testPoints.map((point) => ({ ...point, notes }));
  const noted = { ...revision, steps: [{ ...step!, testPoints }] };
  expect(asPlannedQuestion(revision, noted)).not.toBeNull();
  expect(asPlannedQuestion(revision, noted, [notes])).toBeNull();

  // Punctuation and a harmless addition don't ask again: the words that stood before answer for
  // the new ones while the charges are the same.
  const more = withInstructions('Alles 1,5 gr höher laden: die Waage geht nach. Für Samstag');
  expect(asPlannedQuestion(written, more)).toBeNull();
  expect(asPlannedQuestion(written, withInstructions('Randvoll'))).not.toBeNull();
  expect(asPlannedQuestion(revision, withInstructions('Für Samstag'))).toBeNull();
  const further = asPlannedQuestion(revision, withInstructions('Go on in 0.3 gr steps until pressure signs'));
  expect(further?.question.message).toContain('The most that is published: 42.5 gr');
  // Answered there, the same words stand at a load or box, too.
  const { answers } = asPlannedQuestion(revision, noted)!;
  expect(asPlannedQuestion(revision, noted, [], answers)).toBeNull();
  // The instructions stand at all rounds of the step, so an answer taken from a single point
  // doesn't cover them.
  expect(asPlannedQuestion(revision, withInstructions(notes), [], answers.slice(1, 2))).not.toBeNull();
  // With another powder the reworded text is asked about again: former words answer for it only if
  // each charge line was in the plan before.
  const otherPowder = { ...more, fixedRecipe: { ...more.fixedRecipe, powderName: 'N 160' } };
  expect(asPlannedQuestion(written, otherPowder)).not.toBeNull();

  const publishedMaxCharge = null;
  // Without a published maximum there is nothing to hold the charges against, so even new words
  // return null at once.
  const ofNone = { ...written, safetyEnvelope: { ...written.safetyEnvelope, publishedMaxCharge } };
  const unasked = [asPlannedQuestion(written, written), asPlannedQuestion(revision, ofNone)];
  expect(unasked).toEqual([null, null]);
});

test('nobody is asked about instructions that the app has written', () => {
  const { plan, revision } = createReadyPlan();
  const ofTemplates = BUILT_IN_DEVELOPMENT_TEMPLATES.flatMap(({ steps }) => steps);
  const added = addStep(editingStateOf(plan, revision));
  for (const steps of [added.steps, ofTemplates, sanitizeWorkflowTemplateSteps(ofTemplates)]) {
    expect(asPlannedQuestion(revision, { ...revision, steps })).toBeNull();
  }
  const { id, instructions } = added.steps.at(-1)!;
  // One added sentence makes the text the owner's own, and it is no longer left out as a proposed
  // one.
  const writtenOn = changeStep(id, () => ({ instructions: `${instructions} A scoop more.` }))(added);
  expect(asPlannedQuestion(revision, writtenOn)?.question.message).toContain('A scoop more.');
});

test('the plan of a tuner costs one question, whatever is written of its turns', () => {
  const instructions = 'Turn it half a turn out after each group';
  const tuner = ladder(['flush', '20 clicks out'], { variable: 'custom', customVariable: 'Tuner' });
  const { plan, revision } = createReadyPlan([tuner]);
  const steps = revision.steps.map((step) => ({ ...step, sameChargeBeside: undefined, instructions }));
  const written = editingStateOf(plan, { ...revision, steps });
  const asked = chargeQuestion(written)!;
  expect(asked.question.message).toContain(`“${instructions}”`);
  expect(asPlannedQuestion(revision, written)).not.toBeNull();
  // The notes quoted by the charge question count as answered here, which keeps the owner from
  // being asked twice.
  expect(asPlannedQuestion(revision, written, asked.notes)).toBeNull();
  // The same words at a box are answered, too.
  const said = asked.confirmed(written);
  expect(asPlannedQuestion(revision, said, [], answersOfNotes(said, asked.notes!))).toBeNull();
});
