import { CALCULATOR_NAMES } from '../calibration/profiles/calculator-values';
import type { DoubtfulValue, LapsedValue } from '../calibration/profiles/calibrated-values';
import type { Core } from '../core/core';
import { listed } from '../shared/words';
import { CALCULATOR_TEXTS, type CalculatorUnits } from './calculator-texts';
import { type FiringContext, firingContext } from './firing-context';

/** What the shooter must know of a calibrated value since the records have changed. */
interface CalibrationCaution {
  text: string;
  /** When that is right, and what to do if it isn't. */
  advice: string;
}

export const calibrationCautions = (
  { lapsedValues, doubtfulValues }: Pick<FiringContext, 'lapsedValues' | 'doubtfulValues'>,
  units: CalculatorUnits,
): CalibrationCaution[] => [
  ...lapsedValues.map((lapsed) => ({
    text: lapsedText(lapsed, units),
    advice: 'That is right if the record was changed on purpose. If not, change it back, or calibrate again.',
  })),
  ...doubtfulValues.flatMap((doubtful) => {
    const text = doubtfulText(doubtful, units);
    const advice =
      'That is right if rifle and load really were like that. If it was a mistake, revert the calibration or calibrate again.';
    return text ? { text, advice } : [];
  }),
];

/** Only the shooter knows whether it is right. Whoever says so isn't told again. */
export function checkCalibration({
  documents,
  platform,
  navigation,
}: Pick<Core, 'documents' | 'platform' | 'navigation'>): void {
  const document = documents.latest();
  const context = firingContext(document);
  const cautions = calibrationCautions(context, document.settings);
  if (cautions.length === 0) return;
  const changes = [
    ...context.lapsedValues,
    ...context.doubtfulValues.flatMap((doubtful) => doubtful.changes),
  ];
  const confirm = () =>
    documents.update(
      (current) => ({
        ...current,
        confirmedChanges: [...current.confirmedChanges, ...changes.map(({ id }) => id)],
      }),
      false,
    );
  platform.dialogs.show({
    title: 'Is this right?',
    message: cautions.flatMap(({ text, advice }) => [text, advice]).join('\n\n'),
    dismissable: true,
    buttons: [
      { label: 'LATER', look: 'cancel' },
      {
        label: 'OPEN CALIBRATION',
        onPress: () => navigation.goTo({ tab: 'records', recordTab: 'dope' }),
      },
      { label: 'IT IS RIGHT', onPress: confirm },
    ],
  });
}

function lapsedText(
  { key, calibratedValue, recordValue, isNewBullet }: LapsedValue,
  units: CalculatorUnits,
): string {
  const [calibrated, recorded] = [calibratedValue, recordValue].map((value) =>
    CALCULATOR_TEXTS[key](value, units),
  );
  const end = isNewBullet ? 'was found with another bullet' : 'ended when the record was changed';
  return `The solution uses the record’s ${CALCULATOR_NAMES[key]} ${recorded}: the calibrated ${calibrated} ${end}.`;
}

/** A change too small to be shown is none. */
function doubtfulText(
  { key, calibratedValue, changes }: DoubtfulValue,
  units: CalculatorUnits,
): string | undefined {
  const told = changes.flatMap((change) => {
    const [before, now] = [change.before, change.now].map((value) =>
      CALCULATOR_TEXTS[change.key](value, units),
    );
    return before === now ? [] : `${CALCULATOR_NAMES[change.key]} ${before} (now ${now})`;
  });
  if (told.length === 0) return undefined;
  const calibrated = `${CALCULATOR_NAMES[key]} ${CALCULATOR_TEXTS[key](calibratedValue, units)}`;
  return `The calibrated ${calibrated} was found with ${listed(told)}.`;
}
