/*
 * Checks that a lot number follows the part it was entered for while names are typed over. Edits
 * are built key by key and applied in order to one saved recipe, and then the lots that remain are
 * compared. Typing in steps matters because each half-written name passes through the lot rules
 * too.
 */
import { expect, test } from 'vitest';
import type { RecipeText } from '../model/plans/recipe-parts';
import { createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import type { Edit } from './inputs';
import { enterRecipeText, withNamedLots } from './lots';

const { plan, revision } = createReadyPlan([ladder(['41'])]);
const recipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'N 150', powderLot: '4512' };
const saved = editingStateOf(plan, { ...revision, fixedRecipe: recipe });

/** Each text key by key, as it is typed in the field's place. */
const type = (member: RecipeText, text: string): Edit[] =>
  ['', ...text].map((_, length) => enterRecipeText(member, text.slice(0, length)));

/**
 * Edits return new states, so each case starts from the same saved recipe with lot 4512.
 */
const after = (...edits: Edit[]) => edits.reduce((state, edit) => edit(state), saved).fixedRecipe;

// Lot 4512 stays noted as that of N 150, so it returns with that name. Typing 77 under Harrier
// replaces the note, and N 150 then gets an empty lot. In the last case 77 has no owner until
// withNamedLots gives it to Harrier; without that step it would stay on for N 160.
test.each<[string, Edit[], string]>([
  ['another powder has another lot', type('powderName', 'N 160'), ''],
  ['the same, written otherwise, keeps it', type('powderName', 'Kestrel N150'), '4512'],
  [
    'a name that was typed over gets it back',
    [...type('powderName', 'Harrier'), ...type('powderName', 'N 150')],
    '4512',
  ],
  [
    'a new lot is the new powder’s',
    [...type('powderName', 'Harrier'), ...type('powderLot', '77'), ...type('powderName', 'N 150')],
    '',
  ],
  [
    'a lot may be typed before the name of its powder, which then owns it',
    [
      ...type('powderName', ''),
      ...type('powderLot', '77'),
      ...type('powderName', 'Harrier'),
      withNamedLots,
      ...type('powderName', 'N 160'),
    ],
    '',
  ],
])('%s', (_, edits, lot) => {
  expect(after(...edits).powderLot).toBe(lot);
});

// P1 was entered under Fielding 3, so Fielding 5 empties it. B1 and 4512 stay, because their own
// parts did not change.
test('what goes with one part leaves the lots of the others alone', () => {
  const others = [...type('primer', 'Fielding 3'), ...type('primerLot', 'P1'), ...type('brass', 'Oryx')];
  const named = [...others, ...type('brassLot', 'B1'), ...type('primer', 'Fielding 5')];
  expect(after(...named)).toMatchObject({ primerLot: '', brassLot: 'B1', powderLot: '4512' });
});
