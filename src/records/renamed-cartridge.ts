import type { DocumentChange } from '../document/document-store';
import type { Dialogs } from '../platform/dialogs';
import { nowAfter } from '../shared/times';
import { counted } from '../shared/words';
import { bulletsOfCartridge, mayBeOfSize } from './bullet-sizes';
import { assessChamberingCompatibility } from './chambering';
import type { CartridgeAnswer, LoadProfile, RifleProfile } from './record-types';
import { knownCaliber } from './repair/rifle';
import { isSameCartridge } from './same-cartridge';

// Each load keeps the name of the cartridge that it was saved for. Another name in its rifle would take it out of use.

type Renamed = Pick<RifleProfile, 'id' | 'caliber'>;
type IsMeant = (made: Pick<LoadProfile, 'cartridge'>) => boolean;

/** A load that was saved before anybody knew the caliber fits whatever is entered now. */
export const isSurelyFor =
  (caliber: string): IsMeant =>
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

/** Keeps what the rifle's owner says of two names: development plans for the former one go by that. */
export const withCartridgeAnswer =
  (rifleId: string, answer: CartridgeAnswer): DocumentChange =>
  (document) => ({
    ...document,
    rifles: document.rifles.map((rifle) =>
      rifle.id === rifleId
        ? {
            ...rifle,
            cartridgeAnswers: [answer, ...(rifle.cartridgeAnswers ?? [])],
            updatedAt: nowAfter(rifle.updatedAt),
          }
        : rifle,
    ),
  });

/** What stands beside a question whether two names mean one cartridge. */
export const SAME_OR_OTHER = { same: 'SAME CARTRIDGE', other: 'ANOTHER BARREL' };

/**
 * Before a rifle is saved: goes on with what becomes of its loads and plans. Where another name may be another cartridge, only
 * the owner knows that.
 */
export function settleLoads(
  dialogs: Dialogs,
  { rifles, loads, publishedCharges }: Parameters<DocumentChange>[0],
  rifle: Renamed,
  save: (settled: DocumentChange) => void,
): void {
  const caliber = rifle.caliber.trim();
  const renamed = { ...rifle, caliber };
  const former = rifles.find(({ id }) => id === rifle.id)?.caliber ?? '';
  const isSure = isSurelyFor(caliber);
  const isOfFormer: IsMeant = ({ cartridge }) => isSameCartridge(cartridge, former);
  const isInDoubt = (made: Pick<LoadProfile, 'rifleId' | 'cartridge'>) =>
    made.rifleId === rifle.id && isOfFormer(made) && !isSure(made);
  const inDoubt = loads.filter(isInDoubt).length;
  const arePlansInDoubt = publishedCharges.some(isInDoubt);
  if (inDoubt === 0 && !arePlansInDoubt) {
    save(takeAlong(renamed, isSure));
    return;
  }
  const settle = (isSame: boolean) => () =>
    save((document) => {
      const isMeant: IsMeant = (load) => isSure(load) || (isSame && isOfFormer(load));
      const answer = withCartridgeAnswer(rifle.id, { names: [former, caliber], isSame });
      return answer(takeAlong(renamed, isMeant)(document));
    });
  // One of the names may have been a slip.
  const takesOthers = !mayBeOfSize(bulletsOfCartridge(former), bulletsOfCartridge(caliber));
  const made = [inDoubt > 0 && counted(inDoubt, 'load'), arePlansInDoubt && 'development plans'];
  dialogs.show({
    title: 'The same cartridge?',
    message: `This rifle has ${made.filter(Boolean).join(' and ')} for “${former}”. ${takesOthers ? `A “${caliber}” takes bullets of another diameter. ` : ''}If “${caliber}” is only another name for that, you go on as before. If the rifle has another barrel now, what you loaded and planned for the former one stays as it is, but can’t be chosen for this rifle any more.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: SAME_OR_OTHER.other, onPress: settle(false) },
      { label: SAME_OR_OTHER.same, onPress: settle(true) },
    ],
  });
}
