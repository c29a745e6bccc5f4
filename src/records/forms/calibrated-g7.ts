import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { bcText } from '../../shared/units';
import { readTypedNumber } from '../../ui/form/typed-number';
import { nameAmong } from '../names/name-among';
import type { LoadProfile } from '../record-types';
import { hasG7, isOfSameBullet, type LoadForm, nearestLoads } from './load-form';

/**
 * Offers what a range day has found for the load's bullet with another load, once: when the load gets this bullet, or its
 * first coefficient. Only the shooter knows whether that was the bullet's doing.
 */
export function settleG7(
  { form, recordId }: { form: LoadForm; recordId: string },
  document: Pick<LocalData, 'loads' | 'lastLoads' | 'rifles'>,
  dialogs: Dialogs,
  calibratedBcG7: (load: LoadProfile) => number | null,
  save: (form: LoadForm) => void,
): void {
  const entered = readTypedNumber(form.bc) || readTypedNumber(form.publishedBc);
  const stored = document.loads.find(({ id }) => id === recordId);
  const { bullet, cartridge } = form;
  const own = { bullet, cartridge, bulletWeightGrains: readTypedNumber(form.weight) ?? 0 };
  const isSettled = stored && isOfSameBullet(stored, own) && hasG7(stored);
  const calibrated = nearestLoads(document, form.rifleId).flatMap((load) => {
    const isOther = load.id !== recordId && isOfSameBullet(load, own);
    const found = isOther ? calibratedBcG7(load) : null;
    return found === null ? [] : { found, load };
  });
  const [first] = calibrated;
  if (!first || !entered || isSettled || calibrated.some(({ found }) => bcText(found) === bcText(entered))) {
    save(form);
    return;
  }
  const [found, kept] = [first.found, entered].map(bcText);
  dialogs.show({
    title: `Use the calibrated G7 ${found}?`,
    message: `Your range day has found it for this bullet with “${nameAmong('load', first.load, document)}”; this load has ${kept}. Take it over unless something else was wrong there, such as the muzzle velocity.`,
    buttons: [
      { label: `KEEP ${kept}`, look: 'cancel', onPress: () => save(form) },
      {
        label: `USE ${found}`,
        onPress: () =>
          save({
            ...form,
            bc: bcText(first.found),
            takenOverG7: { bcG7: first.found, loadId: first.load.id, insteadOf: entered },
          }),
      },
    ],
  });
}
