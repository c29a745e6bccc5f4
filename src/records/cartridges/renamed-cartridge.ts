import type { DocumentChange } from '../../document/document-store';
import { listOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import { calledAnew } from '../parts/part-names';
import type { CartridgeAnswer, LoadProfile, RifleProfile } from '../record-types';
import { knownCaliber } from '../repair/rifle';
import { assessChamberingCompatibility } from './chambering';
import { answerAbout, isOfOneRifle, isSameCartridge } from './same-cartridge';

// Each load keeps the name of the cartridge that it was saved for. Another name in its rifle would take it out of use.

export type Renamed = Pick<RifleProfile, 'id' | 'caliber'>;
export type IsMeant = (made: Pick<LoadProfile, 'cartridge'>) => boolean;

/** A load that was saved before anybody knew the caliber fits whatever is entered now. */
export const isSurelyFor =
  (caliber: string): IsMeant =>
  ({ cartridge }) =>
    isSameCartridge(cartridge, caliber) ||
    (cartridge !== '' && knownCaliber({ caliber: cartridge }) === null);

const withCartridge =
  (cartridge: string, isMeant: (load: LoadProfile) => boolean): DocumentChange =>
  (document) =>
    document.loads.some(isMeant)
      ? {
          ...document,
          loads: document.loads.map((load) =>
            isMeant(load)
              ? { ...calledAnew(load, 'cartridge', cartridge), updatedAt: nowAfter(load.updatedAt) }
              : load,
          ),
        }
      : document;

/** The rifle's loads under the name that its cartridge has by now. */
export const takeAlong = ({ id, caliber }: Renamed, isMeant: IsMeant): DocumentChange =>
  withCartridge(
    caliber,
    (load) =>
      load.rifleId === id &&
      !assessChamberingCompatibility(caliber, load.cartridge).compatible &&
      isMeant(load),
  );

/**
 * The document after it has met another phone's, whose new loads may still say what their rifle was thought to fire. With a corrected cartridge,
 * they are in doubt like those that were there.
 */
export const withCartridgesHeard: DocumentChange = (document) =>
  document.rifles.reduce((heard, rifle) => {
    const isCorrected: IsMeant = ({ cartridge }) => {
      const said = answerAbout(rifle, cartridge, rifle.caliber);
      return said !== undefined && isOfOneRifle(said);
    };
    return rifle.cartridgeAnswers ? takeAlong(rifle, isCorrected)(heard) : heard;
  }, document);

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

/** Whether the load has its name by this answer only. */
export const isNamedBy =
  ({ names: [, now], renamed }: CartridgeAnswer) =>
  ({ id, cartridge }: Pick<LoadProfile, 'id' | 'cartridge'>): boolean =>
    listOf(renamed).includes(id) && isSameCartridge(cartridge, now);

/** Takes back that two names mean one cartridge. The loads that got another one by that have their own again. */
export const withoutAnswer =
  (rifleId: string, answer: CartridgeAnswer): DocumentChange =>
  (document) =>
    withCartridgeAnswer(rifleId, { names: answer.names, isSame: false })(
      withCartridge(answer.names[0], isNamedBy(answer))(document),
    );

/** What else the rifle's owner has called its cartridge, as long as that stands. */
export function standingAnswer(
  rifle: Pick<RifleProfile, 'caliber' | 'cartridgeAnswers'>,
): CartridgeAnswer | undefined {
  const { caliber, cartridgeAnswers } = rifle;
  const last = cartridgeAnswers?.find(({ names }) => names.some((name) => isSameCartridge(name, caliber)));
  return last?.isSame ? last : undefined;
}
