import type { LocalData } from '../../../document/local-data';
import { nowAfter } from '../../../shared/times';
import { weighed } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { nameAmong } from '../../names/name-among';
import type { LoadProfile } from '../../record-types';
import { isAboveMaximum, knownCharge } from '../known-charge';
import { sayerOf } from '../maximum-in-words';
import { broughtByLoads, toldHere } from './published-charges';

/** A maximum that a copy of somebody's load brings, where the same rounds are here and weren't held to so little. */
export interface LentMaximum {
  text: string;
  /** Holds the loads that are here to it: a maximum never hurts, whatever becomes of the copy. */
  keep(document: LocalData): LocalData;
}

export function lentMaximum(document: LocalData, copy: LoadProfile): LentMaximum | undefined {
  const { publishedCharges } = document;
  const brought = broughtByLoads([copy], toldHere(publishedCharges));
  const [said] = brought;
  if (!said) return undefined;
  const isNewsFor = (load: LoadProfile) => {
    const isForIt =
      isSameCartridge(load.cartridge, copy.cartridge) &&
      brought.some((each) => knownCharge(load, [{ ...each, rifleId: load.rifleId }]).published !== undefined);
    const { published } = knownCharge(load, publishedCharges);
    return isForIt && (!published || isAboveMaximum(published.mostGrains, said.mostGrains));
  };
  const held = document.loads.filter(isNewsFor);
  if (held.length === 0) return undefined;
  const ids = held.map(({ id }) => id);
  const { loadId: _, ...publishedCharge } = said;
  const names = listed(held.map((load) => `“${nameAmong('load', load, document)}”`));
  // It is told beside the copy that brings it.
  const sayer = sayerOf(said.isOfBook ? said : publishedCharge);
  return {
    text: `NEW MAXIMUM: ${sayer} gives ${weighed(said.mostGrains)} as the most for ${said.powder}. It holds for your ${names} from now on, also if you don’t import the copy.`,
    keep: (now) => ({
      ...now,
      loads: now.loads.map((load) =>
        ids.includes(load.id) ? { ...load, publishedCharge, updatedAt: nowAfter(load.updatedAt) } : load,
      ),
    }),
  };
}
