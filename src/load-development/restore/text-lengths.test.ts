/*
 * Holds the two ends of a text to the same limit: where the phone takes it in, and where it reads
 * it back from the server's reply. Each row of the table gives a limit and one function for either
 * end, and the test tries both with a text of just that length and with one character more. If
 * reading back were stricter than entering, something the owner was allowed to write could not be
 * restored.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { membersOf, type Stored } from '../../shared/stored-values';
import { knownProfile, receipt, toldOf } from '../commands/testing/history';
import { type AcceptedLoadEntry, resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { createRifleProjectileProfile } from '../model/plans/workspace';
import {
  COMPONENT_LENGTH,
  ID_LENGTH,
  LOAD_NAME_LENGTH,
  LOT_LENGTH,
  PROJECTILE_KEY_LENGTH,
  TEXT_LENGTH,
} from '../model/values/field-rules';
import { wholePlan } from './derived/testing/whole-plan';
import { prepareCanonicalAndroidSnapshot } from './owner-workspace';
import { cabinetOf, OWNER, replyOf } from './testing/owner-reply';

const { analysis, decision, records } = wholePlan();
const told = toldOf(records);
/**
 * The load as the phone told the server of it. The rows change one text in it, so a refusal can
 * only come from that text.
 */
const { payload } = told.find(({ type }) => type === 'accept_load_from_decision')!;
const recipe: Stored = { ...membersOf(payload.recipe), recordSnapshot: null };

const { accountId, rifle, projectile } = knownProfile;
const revision = records.revisions!.at(-1)!;

/**
 * The ends refuse in different ways: by throwing, or by leaving the load out, which gives a size
 * of 0. Both count as not taken.
 */
const isTaken = (take: () => unknown): boolean => {
  try {
    return Boolean(take());
  } catch {
    return false;
  }
};
/**
 * Goes through the whole preparation of a reply. `members` replace whole parts of the cabinet, and
 * if no cabinet comes out, the access to the first one throws, which `isTaken` counts as a
 * refusal.
 */
const read = (members: Stored) =>
  atOnce(prepareCanonicalAndroidSnapshot(replyOf({ ...cabinetOf(told), ...members }), OWNER))[0]!.cabinet;

const loadEntered = (members: Partial<AcceptedLoadEntry>) =>
  resolveAcceptedLoad({ profile: knownProfile, revision, analysis, decision, name: 'A load', ...members });
/**
 * The reply lists this one load, so the size says whether it was taken.
 */
const loadRead = (members: Stored) => {
  const load = { ...payload, recipe, rifleId: receipt.scope.rifleId, version: 1, ...members };
  return read({ acceptedLoads: [load] }).acceptedLoads.size;
};

const words = (label: string) => ({ kind: 'free_text' as const, label });
/**
 * Only its rifle and projectile are used, as the base for another `clientKey`.
 */
const described = cabinetOf([]);

type Take = (text: string) => unknown;

// An end may use another name for the same text, as with `recipeNotes` and `notes`. The row for a
// component enters a primer and reads back a powder, for one limit covers both.
test.each<[what: string, limit: number, entered: Take, restored: Take]>([
  ['the name of a load', LOAD_NAME_LENGTH, (name) => loadEntered({ name }), (name) => loadRead({ name })],
  ['its notes', TEXT_LENGTH, (recipeNotes) => loadEntered({ recipeNotes }), (notes) => loadRead({ notes })],
  [
    'its comments',
    TEXT_LENGTH,
    (comments) => loadEntered({ comments }),
    (comments) => loadRead({ source: { ...membersOf(payload.source), comments } }),
  ],
  [
    'a lot',
    LOT_LENGTH,
    (powderLotId) => loadEntered({ powderLotId }),
    (powderLotId) => loadRead({ recipe: { ...recipe, powderLotId } }),
  ],
  [
    'a component',
    COMPONENT_LENGTH,
    (label) => loadEntered({ primer: words(label) }),
    (label) => loadRead({ recipe: { ...recipe, powder: { ...words(label), manufacturer: null } } }),
  ],
  [
    'what the phone calls a projectile',
    PROJECTILE_KEY_LENGTH,
    (key) => createRifleProjectileProfile({ accountId, rifle, projectile: { ...projectile, key } }),
    (clientKey) => read({ projectile: { ...described.projectile, clientKey } }),
  ],
  [
    'what the phone calls a rifle',
    ID_LENGTH,
    (id) =>
      createRifleProjectileProfile({
        accountId,
        rifle: { ...rifle, id },
        projectile: { ...projectile, rifleId: id },
      }),
    (clientKey) => read({ rifle: { ...described.rifle, clientKey } }),
  ],
])('%s: as long as it may be entered, it is read back', (_, limit, entered, restored) => {
  // With a limit of 3 these would be 'xxx' and 'xxxx'.
  const [longest, tooLong] = ['x'.repeat(limit), 'x'.repeat(limit + 1)];
  const taken = [entered, restored].map((take) =>
    [longest, tooLong].map((text) => isTaken(() => take(text))),
  );
  // One line for each end, entering first, and in it the longest text before the one that is too
  // long.
  expect(taken).toEqual([
    [true, false],
    [true, false],
  ]);
});
