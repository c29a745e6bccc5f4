import type { LocalData } from '../../document/local-data';
import { activeLoad, activeRifle, type PairInUse } from '../active-pair';
import { linkedName } from './former-records';

type Pair = Pick<PairInUse, 'rifleId' | 'loadId'>;

export const isPairInUse = (document: LocalData, { rifleId, loadId }: Pair): boolean =>
  activeRifle(document)?.id === rifleId && activeLoad(document)?.id === loadId;

/** "Range rifle / Match load", whatever became of either. */
export function pairName(document: LocalData, { rifleId, loadId }: Pair): string {
  const names = [
    linkedName(document, 'rifle', rifleId),
    // Its rifle stands beside it.
    linkedName({ ...document, rifles: [] }, 'load', loadId),
  ];
  return names.map((name) => name || 'a deleted record').join(' / ');
}

/** Says whose something is that stands on the page of another rifle and load; empty for what is theirs, or while none are in use. */
export function otherPairText(document: LocalData, what: string, pair: Pair): string {
  const [rifle, load] = [activeRifle(document), activeLoad(document)];
  if (!rifle || !load || isPairInUse(document, pair)) return '';
  const inUse = pairName(document, { rifleId: rifle.id, loadId: load.id });
  return `${what} is of ${pairName(document, pair)}. In use now is ${inUse}.`;
}
