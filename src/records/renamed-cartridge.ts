import type { DocumentChange } from '../document/document-store';
import type { Dialogs } from '../platform/dialogs';
import { nowAfter } from '../shared/times';
import { counted } from '../shared/words';
import { assessChamberingCompatibility } from './chambering';
import type { LoadProfile, RifleProfile } from './record-types';
import { knownCaliber } from './repair/rifle';
import { isSameCartridge } from './same-cartridge';

// Each load keeps the name of the cartridge that it was saved for. Another name in its rifle would take it out of use.

type Renamed = Pick<RifleProfile, 'id' | 'caliber'>;
type IsMeant = (load: LoadProfile) => boolean;

/** A load that was saved before anybody knew the caliber fits whatever is entered now. */
export const isSurelyFor =
  (caliber: string): ((load: Pick<LoadProfile, 'cartridge'>) => boolean) =>
  ({ cartridge }) =>
    isSameCartridge(cartridge, caliber) ||
    (cartridge !== '' && knownCaliber({ caliber: cartridge }) === null);

const takeAlong =
  ({ id, caliber }: Renamed, isMeant: IsMeant): DocumentChange =>
  (document) => {
    const isTaken = (load: LoadProfile) =>
      load.rifleId === id &&
      !assessChamberingCompatibility(caliber, load.cartridge).compatible &&
      isMeant(load);
    if (!document.loads.some(isTaken)) return document;
    const renamed = (load: LoadProfile) => ({
      ...load,
      cartridge: caliber,
      updatedAt: nowAfter(load.updatedAt),
    });
    return { ...document, loads: document.loads.map((load) => (isTaken(load) ? renamed(load) : load)) };
  };

/**
 * Before a rifle is saved: goes on with what becomes of its loads. Where another name may be another cartridge, only the
 * owner knows that.
 */
export function settleLoads(
  dialogs: Dialogs,
  { rifles, loads }: Parameters<DocumentChange>[0],
  rifle: Renamed,
  save: (settled: DocumentChange) => void,
): void {
  const caliber = rifle.caliber.trim();
  const renamed = { ...rifle, caliber };
  const former = rifles.find(({ id }) => id === rifle.id)?.caliber ?? '';
  const isSure = isSurelyFor(caliber);
  const isOfFormer: IsMeant = (load) => isSameCartridge(load.cartridge, former);
  const inDoubt = loads.filter((load) => load.rifleId === rifle.id && isOfFormer(load) && !isSure(load));
  if (inDoubt.length === 0) {
    save(takeAlong(renamed, isSure));
    return;
  }
  dialogs.show({
    title: 'The same cartridge?',
    message: `This rifle has ${counted(inDoubt.length, 'load')} for “${former}”. If “${caliber}” is only another name for that, you go on as before. If the rifle has another barrel now, what you loaded for the former one stays as it is, but can’t be chosen for this rifle any more.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'ANOTHER BARREL', onPress: () => save(takeAlong(renamed, isSure)) },
      {
        label: 'SAME CARTRIDGE',
        onPress: () => save(takeAlong(renamed, (load) => isSure(load) || isOfFormer(load))),
      },
    ],
  });
}
