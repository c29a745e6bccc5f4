import { observationsOf, requireProposal } from '../calibration/ledger/ledger-lookup';
import { isLatestDecision } from '../calibration/ledger/profile-versions';
import { disputedOf, isSettled, replacedText } from '../calibration/ledger/shot-results';
import { CALCULATOR_NAMES, calculatorValuesOf } from '../calibration/profiles/calculator-values';
import {
  calibratedValues,
  type DoubtfulValue,
  type LapsedValue,
  type OutdatedValue,
  withoutCalibration,
} from '../calibration/profiles/calibrated-values';
import { settleDoubtfulG7 } from '../calibration/proposals/taken-over-g7';
import { disputedResultText } from '../calibration/shots/result-cards';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import type { DialogButton, Dialogs } from '../platform/dialogs';
import { activeLoad } from '../records/active-pair';
import { withConfirmed } from '../records/called-right';
import type { FormRequest } from '../records/form-requests';
import type { LoadProfile } from '../records/record-types';
import { type Barrel, isSameLength } from '../records/rifle/barrel';
import { type Driven, formerRoundText } from '../records/rounds/former-recipes';
import { rifleLengthText } from '../shared/units';
import { listed } from '../shared/words';
import { CALCULATOR_TEXTS, type CalculatorUnits } from './calculator-texts';
import { contextOfLoad, type FiringContext } from './firing-context';

/** What the shooter must know of a calibrated value since the records have changed. */
interface CalibrationCaution {
  text: string;
  /** The shooter has called it right, and may take that back. */
  isKept: boolean;
}

type Judged = Pick<FiringContext, 'lapsedValues' | 'doubtfulValues' | 'outdatedValues' | 'doubtfulG7'>;

export const calibrationCautions = (
  { lapsedValues, doubtfulValues, outdatedValues, doubtfulG7 }: Judged,
  units: CalculatorUnits,
): CalibrationCaution[] => [
  ...(doubtfulG7 ? [{ text: doubtfulG7.text, isKept: false }] : []),
  ...outdatedValues.map((outdated) => ({ text: outdatedText(outdated, units), isKept: outdated.isKept })),
  ...lapsedValues.map((lapsed) => ({ text: lapsedText(lapsed, units), isKept: false })),
  ...tellable(doubtfulValues, units)
    // Once its results are none any more, it is all the same what they were shot with.
    .filter(
      ({ proposalId }) =>
        !outdatedValues.some((outdated) => outdated.proposalId === proposalId && !outdated.isKept),
    )
    .map((doubtful) => ({ text: doubtfulText(doubtful, units), isKept: doubtful.isKept })),
];

/** Those that nobody has called right yet. */
export const openCautions = (judged: Judged, units: CalculatorUnits): CalibrationCaution[] =>
  calibrationCautions(judged, units).filter(({ isKept }) => !isKept);

/** Why a load's calibrated values may not be right, for whoever gets them out of a file and knows nothing of their results. */
export function calibrationDoubt(document: LocalData, load: LoadProfile): string {
  const { outdatedValues } = contextOfLoad(document, load);
  const { calibration, settings } = document;
  const open = outdatedValues.filter(({ isKept }) => !isKept);
  const disputed = disputedOf(calibration, { rifleId: load.rifleId, loadId: load.id }).filter(({ shot }) =>
    observationsOf(calibration, shot.id).some(({ id }) => isSettled(calibration, id)),
  );
  return [
    ...open.map((outdated) => outdatedText(outdated, settings)),
    ...disputed.map(
      ({ shot }) => `${disputedResultText(shot, settings)} The calibration rests on one of them.`,
    ),
  ].join(' ');
}

interface CheckPorts extends Pick<Core, 'documents'> {
  dialogs: Pick<Dialogs, 'show'>;
  endCalibration(proposalId: string, note: string): void;
  openForm(request: FormRequest): void;
}

/** Only the shooter knows what was true when a calibration was shot. `isKept` asks again what was answered. */
export function checkCalibration(
  ports: CheckPorts,
  isKept: boolean,
  load = activeLoad(ports.documents.latest()),
): void {
  if (!load) return;
  const { documents, dialogs } = ports;
  const { settings } = documents.latest();
  const { lapsedValues, doubtfulValues, outdatedValues, doubtfulG7 } = contextOfLoad(
    documents.latest(),
    load,
  );
  if (doubtfulG7 && !isKept) {
    settleDoubtfulG7(ports, load.id);
    return;
  }
  const confirm = (changes: readonly { id: string }[]) => () =>
    documents.update(withConfirmed(changes.map(({ id }) => id)));
  if (lapsedValues.length > 0 && !isKept) {
    const texts = lapsedValues.map((lapsed) => lapsedText(lapsed, settings));
    dialogs.show({
      title: 'Is this right?',
      message: [
        ...texts,
        'That is right if the record was changed on purpose. If not, change it back, or calibrate again.',
      ].join('\n\n'),
      dismissable: true,
      buttons: [
        { label: 'LATER', look: 'cancel' },
        { label: 'IT IS RIGHT', onPress: confirm(lapsedValues) },
      ],
    });
    return;
  }
  const outdated = outdatedValues.find((value) => value.isKept === isKept);
  if (outdated) {
    askToEnd(ports, load, outdated, confirm([outdated]));
    return;
  }
  const doubtful = tellable(doubtfulValues, settings).find((value) => value.isKept === isKept);
  if (doubtful) askWhatWasTrue(ports, load, doubtful, confirm(doubtful.changes));
}

/** What was fitted to a slip makes up for it at every distance. */
function askToEnd(
  { documents, dialogs, endCalibration, openForm }: CheckPorts,
  load: LoadProfile,
  outdated: OutdatedValue,
  keep: () => void,
): void {
  const document = documents.latest();
  const { proposalId, key, calibratedValue } = outdated;
  const ended = valueWithout(document, load, outdated);
  const { calibration, settings } = document;
  const kept = CALCULATOR_TEXTS[key](calibratedValue, settings);
  const canEnd = isLatestDecision(calibration, requireProposal(calibration, proposalId));
  const wayOut = canEnd
    ? `If you end it, ${CALCULATOR_NAMES[key]} ${ended} is used again, until you calibrate anew.`
    : `This calibration can’t be reverted any more: enter a ${CALCULATOR_NAMES[key]} that you trust in the load.`;
  dialogs.show({
    title: 'Calibrate again?',
    message: [
      outdatedText(outdated, settings),
      wayOut,
      `Keep ${kept} only if hits at long distances have confirmed it since.`,
    ].join('\n\n'),
    dismissable: true,
    buttons: [
      { label: 'LATER', look: 'cancel' },
      { label: `KEEP ${kept}`, look: 'cancel', onPress: keep },
      canEnd
        ? {
            label: `USE ${ended}`,
            onPress: () => endCalibration(proposalId, 'A result that it rests on was corrected or put away.'),
          }
        : { label: 'OPEN THE LOAD', onPress: () => openForm({ kind: 'load', id: load.id }) },
    ],
  });
}

/** A value that was fitted beside a wrong one makes up for it, and misses beside the right one. */
function askWhatWasTrue(
  { documents, dialogs, endCalibration, openForm }: CheckPorts,
  load: LoadProfile,
  doubtful: DoubtfulValue,
  keep: () => void,
): void {
  const document = documents.latest();
  const { settings, calibration } = document;
  const { proposalId, key, calibratedValue } = doubtful;
  const [first, ...others] = changesTold(doubtful, settings);
  const wrong = others.length === 0 ? `the ${first?.was}` : 'one of these';
  const name = CALCULATOR_NAMES[key];
  const kept = CALCULATOR_TEXTS[key](calibratedValue, settings);
  const ended = valueWithout(document, load, doubtful);
  const canEnd = isLatestDecision(calibration, requireProposal(calibration, proposalId));
  const wayBack = canEnd
    ? `The calibration ends, and ${name} ${ended} is used again. You can apply it again later.`
    : `This calibration can’t be reverted any more: enter a ${name} that you trust in the load.`;
  const end = (answer: string, note: string): DialogButton =>
    canEnd
      ? { label: `${answer}, USE ${ended}`, onPress: () => endCalibration(proposalId, note) }
      : {
          label: `${answer}, OPEN THE LOAD`,
          onPress: () => openForm({ kind: 'load', id: load.id }),
        };
  if (doubtful.isRefuted) {
    dialogs.show({
      title: 'Is the rifle’s record right?',
      message: [
        doubtfulText(doubtful, settings),
        'By the old values, its results agreed with each other. By the new ones, they fit no G7.',
        `If the new ones are wrong, correct the rifle, and ${kept} stays right.`,
        `If they are right, this calibration is wrong. ${wayBack}`,
      ].join('\n\n'),
      dismissable: true,
      buttons: [
        { label: 'LATER', look: 'cancel' },
        {
          label: 'CORRECT THE RIFLE',
          onPress: () => openForm({ kind: 'rifle', id: load.rifleId }),
        },
        { ...end('IT IS RIGHT', 'By the rifle’s corrected record, its results fit no G7.'), look: 'cancel' },
      ],
    });
    return;
  }
  const isOfOther = (key: 'barrel' | 'round') => doubtful.changes.some((change) => change.key === key);
  const asked = isOfOther('barrel')
    ? {
        title: `Does ${name} ${kept} hold for this barrel?`,
        answers: [
          `Yes, as far as it is the bullet’s. It may also make up for what was off with the other barrel, such as its velocity: a Range Day with this one finds out, and each barrel then has its own ${name}.`,
          `No, if shots with this one say so. ${wayBack}${canEnd ? ' It ends for the other barrel, too.' : ''}`,
        ],
        keep: 'YES',
        end: 'NO',
        note: 'It was found with another barrel.',
      }
    : isOfOther('round')
      ? {
          title: `Does ${name} ${kept} hold for these rounds?`,
          answers: [
            'Yes, as far as it is the bullet’s. It may also make up for what was off with the others, such as their velocity. Measure these, or shoot a Range Day with them, to find out.',
            `No, if shots with these say so. ${wayBack}`,
          ],
          keep: 'YES',
          end: 'NO',
          note: 'It was found with other rounds.',
        }
      : {
          title: `Was ${wrong} wrong?`,
          answers: [
            `Yes, if it was a guess or a slip: the calibrated ${kept} only made up for it, and misses beside what is right. ${wayBack}`,
            `No, if it was true on that day and has changed since: ${kept} stays right.`,
          ],
          keep: 'NO',
          end: 'YES',
          note: `It was found with a wrong value: ${wrong}.`,
        };
  dialogs.show({
    title: asked.title,
    message: [doubtfulText(doubtful, settings), ...asked.answers].join('\n\n'),
    dismissable: true,
    buttons: [
      { label: 'LATER', look: 'cancel' },
      { label: `${asked.keep}, KEEP ${kept}`, look: 'cancel', onPress: keep },
      end(asked.end, asked.note),
    ],
  });
}

/** What solutions use once the calibration has ended. */
function valueWithout(
  document: LocalData,
  load: LoadProfile,
  { proposalId, key }: Pick<DoubtfulValue, 'proposalId' | 'key'>,
): string {
  const rifle = document.rifles.find(({ id }) => id === load.rifleId);
  if (!rifle) return '';
  const ledger = withoutCalibration(document.calibration, proposalId);
  const { calibrated } = calibratedValues(ledger, rifle, load);
  const value = calibrated[key] ?? calculatorValuesOf(rifle, load)[key];
  return CALCULATOR_TEXTS[key](value, document.settings);
}

const outdatedText = ({ key, calibratedValue, overturned }: OutdatedValue, units: CalculatorUnits): string =>
  `The calibrated ${CALCULATOR_NAMES[key]} ${CALCULATOR_TEXTS[key](calibratedValue, units)} rests on a result at ${replacedText(overturned, ' that ')}.`;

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
const changesTold = ({ changes }: DoubtfulValue, units: CalculatorUnits) =>
  changes.flatMap((change) => {
    if (change.key === 'barrel') return barrelTold(change, units);
    if (change.key === 'round') return roundTold(change);
    const text = CALCULATOR_TEXTS[change.key];
    const [before, now] = [text(change.before, units), text(change.now, units)];
    const was = `${CALCULATOR_NAMES[change.key]} ${before}`;
    return before === now ? [] : { was, told: `${was} (now ${now})` };
  });

function barrelTold({ before, now }: Record<'before' | 'now', Barrel>, units: CalculatorUnits) {
  if (isSameLength(before.barrelLengthMm, now.barrelLengthMm)) {
    return { was: 'other barrel', told: 'another barrel' };
  }
  const [was, isNow] = [before, now].map(({ barrelLengthMm }) => rifleLengthText(barrelLengthMm, units));
  return { was: `${was} barrel`, told: `a ${was} barrel (now ${isNow})` };
}

function roundTold({ before, now }: Record<'before' | 'now', Driven>) {
  const was = formerRoundText(before, now);
  return { was, told: `${was} (now ${formerRoundText(now, before)})` };
}

const tellable = (values: readonly DoubtfulValue[], units: CalculatorUnits): DoubtfulValue[] =>
  values.filter((doubtful) => changesTold(doubtful, units).length > 0);

function doubtfulText(doubtful: DoubtfulValue, units: CalculatorUnits): string {
  const { key, calibratedValue } = doubtful;
  const told = changesTold(doubtful, units).map((change) => change.told);
  const calibrated = `${CALCULATOR_NAMES[key]} ${CALCULATOR_TEXTS[key](calibratedValue, units)}`;
  return `The calibrated ${calibrated} was found with ${listed(told)}.`;
}
