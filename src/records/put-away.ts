import type { DocumentChange } from '../document/document-store';
import { findItem } from '../document/items/items';
import { getPersonalItem, type LifecycleState, personalItemLabel } from '../document/items/kinds';
import { inUseAgain, isPersonalItemVisible, lifecycleOf, putAway } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { textOf } from '../shared/stored-values';
import { dayText, nowAfter } from '../shared/times';
import { listed } from '../shared/words';
import { activeRifle, withRifle } from './active-pair';
import { othersCalled } from './parts/part-names';
import type { ComponentRecord, LoadProfile, RifleProfile } from './record-types';

/** The rifle or load in use, where somebody has put it away: on this phone or on another. */
export interface PutAway {
  kind: 'rifle' | 'load';
  id: string;
  /** What became of it. */
  text: string;
  /** What it takes to have it back; undefined once it is deleted for good. */
  restore?: string;
}

/** Where the rifle of a load is: put away, it takes its loads out of use, though each stays as it was. */
export function rifleStateOf(
  document: Pick<LocalData, 'rifles'>,
  { rifleId }: { rifleId?: unknown },
): LifecycleState | 'deleted' {
  const rifle = findItem(document, { kind: 'rifle', id: textOf(rifleId) });
  return rifle ? lifecycleOf(rifle).state : 'deleted';
}

const OUT_OF_USE: readonly string[] = ['archived', 'trashed'] satisfies LifecycleState[];

/** Those that something new can be for. One whose rifle was deleted for good may go to another. */
export const loadsOnOffer = (document: Pick<LocalData, 'rifles' | 'loads'>): LoadProfile[] =>
  document.loads.filter(
    (load) => isPersonalItemVisible(load) && !OUT_OF_USE.includes(rifleStateOf(document, load)),
  );

/** A rifle that was put away is in use again. */
export const withRifleBack =
  (id: string): DocumentChange =>
  (document) =>
    withRifle(
      {
        ...document,
        rifles: document.rifles.map((rifle) =>
          rifle.id === id ? inUseAgain(rifle, nowAfter(rifle.updatedAt)) : rifle,
        ),
      },
      id,
    );

/** A load is there again with its rifle; the ones in use stay. */
export const withLoadBack =
  (id: string): DocumentChange =>
  (document) => {
    const rifleId = document.loads.find((load) => load.id === id)?.rifleId;
    const back = <Item extends RifleProfile | LoadProfile>(item: Item): Item =>
      [id, rifleId].includes(item.id) ? inUseAgain(item, nowAfter(item.updatedAt)) : item;
    return { ...document, rifles: document.rifles.map(back), loads: document.loads.map(back) };
  };

export function putAwayFromUse(document: LocalData): PutAway | undefined {
  const { lastPair, activeLoadId } = document;
  if (!lastPair) return undefined;
  const rifle = activeRifle(document);
  if (rifle && (activeLoadId || rifle.id !== lastPair.rifleId)) return undefined;
  const kind = rifle ? 'load' : 'rifle';
  const id = lastPair[`${kind}Id`];
  const item = getPersonalItem(document, { kind, id });
  if (item && isPersonalItemVisible(item)) return undefined;
  const wasInUse = `, the ${kind} in use,`;
  if (!item) {
    return { kind, id, text: `${lastPair[`${kind}Name`] || `The ${kind}`}${wasInUse} was deleted for good.` };
  }
  const name = personalItemLabel(kind, { ...item }, document);
  const { state, changedAt } = lifecycleOf(item);
  const what = state === 'archived' ? 'archived' : 'put in Trash';
  const day = Date.parse(changedAt) > 0 ? ` on ${dayText(changedAt)}` : '';
  return {
    kind,
    id,
    text: `${name}${wasInUse} was ${what}${day}.`,
    restore: `RESTORE ${name.toUpperCase()}`,
  };
}

/**
 * The parts that the app has put away by itself, on whichever phone, until their owner has said what is to become of them. They tell nothing but
 * their name: once another part has that, nobody misses them.
 */
export const partsPutAway = ({ components }: Pick<LocalData, 'components'>): ComponentRecord[] =>
  components.filter((part) => {
    const { state, byItself } = lifecycleOf(part);
    return (
      state === 'archived' &&
      byItself &&
      !othersCalled(part, part.name, components).some(isPersonalItemVisible)
    );
  });

const MOST_NAMED = 3;

export function partsPutAwayText(parts: readonly ComponentRecord[]): string {
  const names = parts.map(({ name }) => name);
  const others = names.length - MOST_NAMED;
  const told = others > 1 ? [...names.slice(0, MOST_NAMED), `${others} others`] : names;
  const [are, them] = names.length > 1 ? ['are', 'them'] : ['is', 'it'];
  return `${listed(told)} ${are} in the archive: nothing is made with ${them} any more.`;
}

/** What their owner says of all of these: they are needed after all, or may stay where they are. */
export const withPartsDecided =
  (parts: readonly ComponentRecord[], isNeeded: boolean): DocumentChange =>
  (document) => ({
    ...document,
    components: document.components.map((part) => {
      if (!parts.some(({ id }) => id === part.id)) return part;
      const at = nowAfter(part.updatedAt);
      return isNeeded
        ? inUseAgain(part, at)
        : putAway(part, { action: 'archive', nextState: 'archived' }, at);
    }),
  });
