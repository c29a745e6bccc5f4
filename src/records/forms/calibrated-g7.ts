import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { remembered } from '../../shared/remembered';
import { bcText } from '../../shared/units';
import { readTypedNumber } from '../../ui/form/typed-number';
import { nameAmong } from '../names/name-among';
import type { LoadProfile } from '../record-types';
import { hasG7, isOfSameBullet, type LoadForm, likeLoad, nearestLoads } from './load-form';
import type { SettlePorts } from './record-form';

// What a range day has found for a bullet with one load mostly holds for the next one, too. Only the shooter knows whether it was the bullet's doing.

type Loads = Pick<LocalData, 'loads' | 'lastLoads' | 'rifles'>;
type Calibrations = Pick<SettlePorts, 'calibratedBcG7' | 'isCalibrationInDoubt'>;

interface Entered {
  form: LoadForm;
  recordId: string;
}

interface CalibratedG7 {
  found: number;
  /** With which it was found. */
  load: LoadProfile;
}

const enteredG7 = ({ bc, publishedBc }: LoadForm): number =>
  readTypedNumber(bc) || readTypedNumber(publishedBc) || 0;

/** The coefficients that are calibrated by now: few loads have one, and each key in a form asks. */
const calibratedAmong = remembered((calibratedBcG7: Calibrations['calibratedBcG7']) =>
  remembered(
    (loads: readonly LoadProfile[]) =>
      new Map(
        loads.flatMap((load) => {
          const found = calibratedBcG7(load);
          return found === null ? [] : [[load, found] as const];
        }),
      ),
  ),
);

/** What is calibrated for the bullet of a form, where that has another coefficient and nobody has chosen between the two yet. */
export function otherCalibratedG7(
  { form, recordId }: Entered,
  document: Loads,
  { calibratedBcG7, isCalibrationInDoubt }: Calibrations,
): CalibratedG7 | undefined {
  const { bullet, cartridge } = form;
  const own = { bullet, cartridge, bulletWeightGrains: readTypedNumber(form.weight) ?? 0 };
  const stored = document.loads.find(({ id }) => id === recordId);
  if (stored && isOfSameBullet(stored, own) && hasG7(stored)) return undefined;
  const known = calibratedAmong(calibratedBcG7)(document.loads);
  const calibrated = nearestLoads({ ...document, loads: [...known.keys()] }, form.rifleId)
    .filter((load) => load.id !== recordId && isOfSameBullet(load, own) && !isCalibrationInDoubt?.(load))
    .map((load) => ({ load, found: known.get(load)! }));
  const entered = bcText(enteredG7(form));
  return calibrated.some(({ found }) => bcText(found) === entered) ? undefined : calibrated[0];
}

export const withCalibratedG7 = (form: LoadForm, { found, load }: CalibratedG7): LoadForm => ({
  ...form,
  bc: bcText(found),
  takenOverG7: { bcG7: found, loadId: load.id, insteadOf: enteredG7(form) || load.bcG7 },
});

/** A new load with another one's bullet begins with what is known of that by now, and not with what its box said. */
export function likeCalibrated(
  form: LoadForm,
  like: LoadProfile,
  document: Loads,
  calibrations: Calibrations,
): LoadForm {
  const next = likeLoad(form, like);
  const calibrated = otherCalibratedG7({ form: next, recordId: '' }, document, calibrations);
  return calibrated ? withCalibratedG7(next, calibrated) : next;
}

/** Asks once, when the load gets this bullet, or its first coefficient. */
export function settleG7(
  entered: Entered,
  document: Loads,
  dialogs: Dialogs,
  calibrations: Calibrations,
  save: (form: LoadForm) => void,
): void {
  const { form } = entered;
  const calibrated = enteredG7(form) ? otherCalibratedG7(entered, document, calibrations) : undefined;
  if (!calibrated) {
    save(form);
    return;
  }
  const [found, kept] = [calibrated.found, enteredG7(form)].map(bcText);
  dialogs.show({
    title: `Use the calibrated G7 ${found}?`,
    message: `Your range day has found it for this bullet with “${nameAmong('load', calibrated.load, document)}”; this load has ${kept}. Take it over unless something else was wrong there, such as the muzzle velocity.`,
    buttons: [
      { label: `KEEP ${kept}`, look: 'cancel', onPress: () => save(form) },
      { label: `USE ${found}`, onPress: () => save(withCalibratedG7(form, calibrated)) },
    ],
  });
}
