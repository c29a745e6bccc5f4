import type { BallisticSolution, SolutionInputs } from '../../ballistics/firing-solution-types';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { hasWords, searchable, searchedWords } from '../../shared/search';
import type { CalibrationLedger } from '../ledger/ledger-types';

const MEASURED = [
  'zeroDistanceM',
  'sightHeightMm',
  'clickUnit',
  'clickValue',
] as const satisfies readonly (keyof SolutionInputs)[];

/** What a rifle's zero belongs to: with another scope, mount or turret comes another zero. */
export interface Sighting extends Pick<SolutionInputs, (typeof MEASURED)[number]> {
  scope: string;
}

/** The rifle says which scope it has by now: a name alone outdates no clicks. */
export function sightingOf(
  { rifles }: Pick<LocalData, 'rifles'>,
  { rifleId, inputs }: Pick<BallisticSolution, 'rifleId' | 'inputs'>,
): Sighting {
  const { zeroDistanceM, sightHeightMm, clickUnit, clickValue } = inputs;
  const scope = rifles.find(({ id }) => id === rifleId)?.scope ?? '';
  return { zeroDistanceM, sightHeightMm, clickUnit, clickValue, scope };
}

/** What one of them doesn't say is no difference. */
export const isSameSighting = (one: Partial<Sighting>, other: Partial<Sighting>): boolean =>
  MEASURED.every(
    (part) => one[part] === undefined || other[part] === undefined || one[part] === other[part],
  ) && isSameScope(one.scope, other.scope);

/** Somebody may have named it more fully since. */
function isSameScope(one = '', other = ''): boolean {
  const hasAll = (name: string, words: string) => hasWords(searchable([name]), searchedWords(words));
  return one === other || hasAll(one, other) || hasAll(other, one);
}

/** When the rifle was last shot with another scope than this one; empty if it never was. */
export const lastShotWithOther = (
  ledger: CalibrationLedger,
  rifleId: string,
  { scope }: Pick<Sighting, 'scope'>,
): string =>
  scopesShot(ledger).findLast((shot) => shot.rifleId === rifleId && !isSameScope(shot.scope, scope))?.at ??
  '';

/** Each scope of each rifle with its last shot, in the order of these. */
const scopesShot = remembered((ledger: CalibrationLedger) => {
  const last = new Map<string, { rifleId: string; scope: string; at: string }>();
  for (const { usedAt: at, snapshot } of ledger.shotEvents) {
    const { id: rifleId, scope } = snapshot.rifle;
    const key = JSON.stringify([rifleId, scope]);
    if (at > (last.get(key)?.at ?? '')) last.set(key, { rifleId, scope, at });
  }
  return [...last.values()].sort((a, b) => (a.at < b.at ? -1 : 1));
});
