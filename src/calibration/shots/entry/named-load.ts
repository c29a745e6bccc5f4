import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { loadsByUse } from '../../../records/active-pair';
import { asHeld } from '../../../records/charges/held-rounds';
import { nameAmong } from '../../../records/names/name-among';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import type { Box } from '../../../records/rounds/boxes';
import { isOtherRound, withFormerRecipe } from '../../../records/rounds/former-recipes';
import { firedOn } from '../../../records/shot-time';
import { boxesBy } from '../../../reloading/book/boxes';
import { remembered, rememberedBeside } from '../../../shared/remembered';
import { bareName } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { OTHER_ROUNDS, type RoundsEntries, readRounds } from './other-rounds';

// Whoever has forgotten to change the rifle or load records a shot under the wrong one. What it hit belongs to the load that was fired.

/** A load as it is chosen by its name. */
export interface NamedLoad {
  name: string;
  load: LoadProfile;
  /** The one that it is for, where that isn’t the shot’s own. */
  otherRifle?: RifleProfile;
  /** One of the shot’s own load. */
  box?: Box;
}

/** The boxes of its load that there were on its day, but for the one that was named. */
function otherBoxes(document: LocalData, shot: UsedSolutionShotEvent): NamedLoad[] {
  const { load: then, fromBox } = shot.snapshot;
  const load = document.loads.find(({ id }) => id === then.id);
  return (load ? boxesBy(load, firedOn(shot), document) : [])
    .filter(({ id }) => id !== fromBox?.id)
    .map((box) => ({ load: withFormerRecipe(then, box), box, name: `${box.name}, of this load` }));
}

/** What else a shot may have been fired with, the likeliest first: the other loads of its rifle, other boxes of its own, and then the loads of the other rifles. */
export const otherLoads = rememberedBeside(
  ['loads', 'lastLoads', 'rifles', 'settings', 'reloadBatches'],
  (document: LocalData, shot: UsedSolutionShotEvent): readonly NamedLoad[] => {
    const { snapshot } = shot;
    const { loads, rifles, settings } = document;
    const loadsOf = (rifleId: string) => loadsByUse(document, rifleId).filter(isPersonalItemVisible);
    const own = loadsOf(snapshot.rifle.id)
      .filter(({ id }) => id !== snapshot.load.id)
      .map((load) => ({ load, name: nameAmong('load', load, document) }));
    const ofOthers = rifles
      .filter((rifle) => rifle.id !== snapshot.rifle.id && isPersonalItemVisible(rifle))
      .flatMap((otherRifle) =>
        loadsOf(otherRifle.id).map((load) => ({
          ...{ load, otherRifle },
          // Rounds of another rifle may have been fired with this one: their name alone tells of no other.
          name: `${nameAmong('load', load, { loads, settings })}, shot with ${nameAmong('rifle', otherRifle, document)}`,
        })),
      );
    return [...own, ...otherBoxes(document, shot), ...ofOthers];
  },
);

/** The load that somebody names as that of the rounds; undefined where several are called so, or these held something else. */
export function loadFired(others: readonly NamedLoad[], entries: RoundsEntries): NamedLoad | undefined {
  const { otherRounds = '', ...held } = readRounds(entries) ?? {};
  const called = bareName(otherRounds);
  const namesakes = others.filter(({ load, otherRifle }) => !otherRifle && bareName(load.name) === called);
  const fired =
    others.find(({ name }) => bareName(name) === called) ??
    (namesakes.length === 1 ? namesakes[0] : undefined);
  return fired && !isOtherRound(fired.load, asHeld(fired.load, held)) ? fired : undefined;
}

const [NAME, HELD] = OTHER_ROUNDS.lines;

function whereItGoes({ otherRifle, box }: NamedLoad): string {
  if (box) return `The shot and its result stay with this load, and are kept as those of “${box.name}”.`;
  return otherRifle
    ? `The shot and its result go to “${otherRifle.name}”: its clicks count as those of that scope, from the zero of that rifle.`
    : 'That is a load of this rifle: the result goes there, and counts for its clicks.';
}

/** Each stays the same for as long as its load is named: a key typed elsewhere draws no field again. */
const linesBeside = remembered((others: readonly NamedLoad[]) => {
  const name = { ...NAME, usual: () => others.map(({ name }) => ({ label: name, enters: name })) };
  const unnamed = [name, HELD] as const;
  const named = remembered(
    (fired: NamedLoad) => [{ ...name, note: () => whereItGoes(fired) }, HELD] as const,
  );
  return (fired: NamedLoad | undefined) => (fired ? named(fired) : unnamed);
});

/** What is asked of rounds that weren't those of the load: mostly, they were those of another one. */
export function roundsBlock(entries: RoundsEntries, others: readonly NamedLoad[]) {
  const { said, ...block } = OTHER_ROUNDS;
  return {
    ...block,
    said: { ...said, isSo: entries.areOthers !== '' },
    lines: others.length > 0 ? linesBeside(others)(loadFired(others, entries)) : block.lines,
  };
}
