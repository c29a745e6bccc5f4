import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { loadsByUse } from '../../../records/active-pair';
import { asHeld } from '../../../records/charges/held-rounds';
import { nameAmong } from '../../../records/names/name-among';
import type { LoadProfile } from '../../../records/record-types';
import { isOtherRound } from '../../../records/rounds/former-recipes';
import { remembered, rememberedBeside } from '../../../shared/remembered';
import { bareName } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { OTHER_ROUNDS, type RoundsEntries, readRounds } from './other-rounds';

// Whoever has forgotten to change the load records a shot under the wrong one. What it hit belongs to the load that was fired.

/** A load as it is chosen by its name. */
export interface NamedLoad {
  name: string;
  load: LoadProfile;
}

/** What else may have been fired with the rifle of a shot, the likeliest first. */
export const otherLoads = rememberedBeside(
  ['loads', 'lastLoads', 'rifles', 'settings'],
  (document: LocalData, { snapshot }: UsedSolutionShotEvent): readonly NamedLoad[] =>
    loadsByUse(document, snapshot.rifle.id)
      .filter((load) => load.id !== snapshot.load.id && isPersonalItemVisible(load))
      .map((load) => ({ load, name: nameAmong('load', load, document) })),
);

/** The load that somebody names as that of the rounds; undefined where several are called so, or these held something else. */
export function loadFired(others: readonly NamedLoad[], entries: RoundsEntries): LoadProfile | undefined {
  const { otherRounds = '', ...held } = readRounds(entries) ?? {};
  const called = bareName(otherRounds);
  const namesakes = others.filter(({ load }) => bareName(load.name) === called);
  const { load } =
    others.find(({ name }) => bareName(name) === called) ?? (namesakes.length === 1 ? namesakes[0]! : {});
  return load && !isOtherRound(load, asHeld(load, held)) ? load : undefined;
}

const [NAME, HELD] = OTHER_ROUNDS.lines;

/** Each stays the same for as long as its load is named: a key typed elsewhere draws no field again. */
const linesBeside = remembered((others: readonly NamedLoad[]) => {
  const name = { ...NAME, usual: () => others.map(({ name }) => ({ label: name, enters: name })) };
  const unnamed = [name, HELD] as const;
  const told = () => 'That is a load of this rifle: the result goes there, and counts for its clicks.';
  const named = remembered((_: LoadProfile) => [{ ...name, note: told }, HELD] as const);
  return (fired: LoadProfile | undefined) => (fired ? named(fired) : unnamed);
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
