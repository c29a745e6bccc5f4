import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { activeLoad, activeRifle, misfitNotice, type PairInUse, withPair } from '../active-pair';
import type { LoadProfile } from '../record-types';

/** The rifle and load that a save has put into use. */
export interface NewUse {
  said: string;
  now: string;
  /** What was in use until then: whoever copies a notebook wants it back. */
  former?: PairInUse;
}

/** What solutions are calculated for. A chosen load ends to be that with its rifle's barrel, whichever phone has changed it. */
export const pairInUse = (document: LocalData): string =>
  `${activeRifle(document)?.id} ${activeLoad(document)?.id}`;

/** What is calculated for from now on. Where there is no other, nobody expects one than the new record. */
function newlyUsed(wasStored: boolean, before: LocalData, now: LocalData): string {
  const [rifle, load] = [activeRifle(now), activeLoad(now)];
  const [formerRifle, formerLoad] = [activeRifle(before), activeLoad(before)];
  const isOtherRifle = rifle?.id !== formerRifle?.id;
  const others = isOtherRifle
    ? now.rifles.filter((other) => other.id !== rifle?.id)
    : now.loads.filter((other) => other.rifleId === rifle?.id && other.id !== load?.id);
  const wasUsed = (isOtherRifle ? formerRifle : formerLoad) !== undefined;
  const isFirst = !wasStored && !wasUsed && !others.some(isPersonalItemVisible);
  if (!rifle || isFirst || (!isOtherRifle && load?.id === formerLoad?.id)) return '';
  if (!load) {
    const isUsable = (own: LoadProfile) =>
      own.rifleId === rifle.id && isPersonalItemVisible(own) && !misfitNotice(rifle, own);
    const wanted = now.loads.some(isUsable) ? 'Choose one of its loads' : 'It needs a load';
    const news = isOtherRifle
      ? `${rifle.name} is in use now.`
      : `${formerLoad?.name} doesn’t fit ${rifle.name} any more.`;
    return `${news} ${wanted} before solutions are calculated.`;
  }
  return `${load.name} is the load in use now${isOtherRifle ? `, with ${rifle.name}` : ''}.`;
}

export function newUseOf(wasStored: boolean, before: LocalData, now: LocalData): NewUse | undefined {
  const said = newlyUsed(wasStored, before, now);
  const [rifle, load] = [activeRifle(before), activeLoad(before)];
  const former = rifle && {
    rifleId: rifle.id,
    rifleName: rifle.name,
    loadId: load?.id ?? '',
    loadName: load?.name ?? '',
  };
  return said ? { said, now: pairInUse(now), former } : undefined;
}

/** What a save has taken out of use, as long as all of it can be used again. */
export function formerUse({ former }: NewUse, document: LocalData): PairInUse | undefined {
  const back = former && withPair(document, former);
  const canBeUsed = back && activeRifle(back) !== undefined && (activeLoad(back)?.id ?? '') === former.loadId;
  return canBeUsed && pairInUse(back) !== pairInUse(document) ? former : undefined;
}
