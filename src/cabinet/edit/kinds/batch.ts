import { countedAs } from '../../../records/charges/counted-as';
import { orHeld } from '../../../records/charges/held-instead';
import { greaterOf, knownGrains, orNotKnown, readHeldGrains } from '../../../records/charges/held-rounds';
import { nameDoubt, notesDoubt, partDoubt, powderDoubt } from '../../../records/charges/words';
import type { Bullet } from '../../../records/parts/bullet-names';
import { bulletDoubt, valuesOfLoad, weightDoubt } from '../../../records/plausible/plausible-load';
import type { ReloadBatchRow } from '../../../reloading/batch/batch-row';
import { numberOnPaper } from '../../../reloading/batch/batch-words';
import { greatestCharge, loadedChargeText } from '../../../reloading/batch/charge';
import { editReloadBatchRow } from '../../../reloading/batch/edit-flat-values';
import { POWDER_CHARGE_KEY } from '../../../reloading/batch/flat-values';
import { normalizeReloadRecordBatch } from '../../../reloading/batch/repair-batch';
import { roundsDoubt, roundsOf, roundsText } from '../../../reloading/batch/round-count';
import { shotBeforeDoubt } from '../../../reloading/batch/shot-before';
import { findBatchRow } from '../../../reloading/batch/stored-batches';
import { bareLoadOfBatch } from '../../../reloading/book/load-names';
import { takenLotDoubt } from '../../../reloading/book/namesakes';
import { addedRoundsDoubt } from '../../../reloading/editor/added-rounds';
import {
  askedOfCharge,
  otherPowderDoubt,
  typedChargeDoubt,
} from '../../../reloading/editor/charge-of-rounds';
import { unknownCharges } from '../../../reloading/editor/held-powder';
import { roundTo } from '../../../shared/numbers';
import { remembered } from '../../../shared/remembered';
import { numberOr, numberOrNull, type Stored, textOf } from '../../../shared/stored-values';
import { knownBesideNotes, knownOfBatch, knownOfItsLoad } from '../../charge-limits';
import { type DoubtAmong, date, type EditField, measure, NOTES, optionalNumber, part, text } from '../fields';
import { besideCharge, ofLoad, ofRounds } from '../judged-fields';
import { type EditKind, NOT_NEGATIVE, POSITIVE, UNKNOWN_LOAD } from './edit-kind';

const TO_SHEET = 'OPEN SHEET AND ROUNDS';

/** A batch begins with its load's charge, and keeps it whatever its rounds were measured to have. */
function measuredChargeHint({ powderChargeGrains, recordV2 }: Stored): string | undefined {
  const batch = normalizeReloadRecordBatch(recordV2);
  const measured = batch && loadedChargeText({ ...batch, powderChargeGrains: null });
  // A load that was weighed in grams has more digits than its rounds.
  const begun = String(roundTo(numberOr(powderChargeGrains, 0), 3));
  // Whoever loaded them anew has to say so there.
  return measured && measured !== begun
    ? `Measured: ${measured} gr. To change that, press ${TO_SHEET}.`
    : undefined;
}

/** What its rounds hold as it is typed: all of them, some, and the most that was measured of any. */
function heldBy({ recordV2, powderChargeGrains, grainsOfSome }: Stored) {
  const batch = normalizeReloadRecordBatch(recordV2);
  // The sheet's copy of the batch's own charge follows that.
  const cells = batch?.cells.filter(({ fieldKey }) => fieldKey !== POWDER_CHARGE_KEY) ?? [];
  const measured = batch && greatestCharge({ ...batch, cells, powderChargeGrains: null, grainsOfSome: null });
  return [numberOrNull(powderChargeGrains), readHeldGrains(grainsOfSome), measured] as const;
}

const CHARGE = measure('powderChargeGrains', 'Powder charge (gr)', 'Powder charge', NOT_NEGATIVE);
const POWDER = part('powder', 'Powder');

const OF_SOME: EditField = {
  ...orNotKnown(
    optionalNumber('grainsOfSome', 'Charge of some rounds (gr)', 'Charge of some rounds', NOT_NEGATIVE, null),
  ),
  isOnlyAnswered: true,
};

const BULLET = part('bullet', 'Bullet', undefined, {
  doubt: (bullet, batch) => bulletDoubt(textOf(bullet), valuesOfLoad(batch)),
});
const WEIGHT = ofLoad(
  measure('bulletWeightGrains', 'Bullet weight (gr)', 'Bullet weight', POSITIVE),
  weightDoubt,
);

const HELD = {
  ...{ charge: CHARGE, ofSome: OF_SOME, powder: POWDER, unknown: OF_SOME },
  bullet: ({ bullet, bulletWeightGrains }: Bullet) => ({
    into: [
      { field: BULLET, text: bullet },
      { field: WEIGHT, text: String(bulletWeightGrains) },
    ],
  }),
};

/** What is written of these rounds may be what they really hold. */
const ofTheseRounds = (judge: typeof nameDoubt): DoubtAmong =>
  besideCharge(orHeld(judge, HELD), knownOfBatch, (batch) => greaterOf(...heldBy(batch)));

const partOfBatch: DoubtAmong = (name, batch, document) =>
  partDoubt(textOf(name)) ?? ofTheseRounds(notesDoubt)(name, batch, document);

const chargeDoubt =
  (member: 'powderChargeGrains' | 'grainsOfSome'): DoubtAmong =>
  (value, batch, document) => {
    const row = findBatchRow(document, textOf(batch.id));
    const recorded = knownGrains(row?.[member]);
    const emptied = editReloadBatchRow({ ...row }, { [member]: null }, '');
    const held = readHeldGrains(value) ?? 0;
    const rounds = {
      known: knownOfBatch(batch, document),
      recorded: { grains: recorded, text: textOf(row?.[member]) },
      isToldElsewhere: numberOr(emptied.powderChargeGrains, 0) > 0,
      areUnknown: row && unknownCharges(row).includes(member),
      ofSome: member === 'powderChargeGrains' && !batch.grainsOfSome ? OF_SOME : undefined,
      ofAllBefore: member === 'grainsOfSome' ? row?.powderChargeGrains : undefined,
    };
    return askedOfCharge(typedChargeDoubt(held, rounds), knownGrains(held), rounds);
  };

export const BATCH: EditKind = {
  title: 'Edit reload batch',
  wordsDoubt: ofTheseRounds(notesDoubt),
  counted: (batch, document) => countedAs(HELD, knownBesideNotes(batch, document), ...heldBy(batch)),
  context: {
    label: 'Load',
    value: (batch, document) => bareLoadOfBatch(document, batch as ReloadBatchRow) || UNKNOWN_LOAD,
  },
  links: ['loadId'],
  changedBy: ({ recordV2 }) => (normalizeReloadRecordBatch(recordV2) ? TO_SHEET : undefined),
  lines: remembered((item: Stored) => [
    {
      ...date('loadedAt', 'Loaded date / time', 'Loaded date'),
      doubtAmong: (loadedAt, { id }, document) => shotBeforeDoubt(textOf(loadedAt), textOf(id), document),
    },
    text('lot', 'Lot / batch name', undefined, {
      hint: numberOnPaper(item) || undefined,
      doubtAmong: (lot, batch, document) =>
        ofTheseRounds(nameDoubt)(lot, batch, document) ??
        takenLotDoubt(textOf(lot), batch as ReloadBatchRow, document),
    }),
    [
      {
        ...optionalNumber('rounds', 'Rounds', 'Rounds', { min: 1, whole: true }, null),
        load: (batch) => textOf(roundsOf(batch)),
        doubt: (rounds) => roundsDoubt(numberOr(rounds, 0), item),
        doubtAmong: (rounds, { grainsOfSome }) =>
          grainsOfSome && grainsOfSome !== item.grainsOfSome
            ? undefined
            : addedRoundsDoubt(numberOr(rounds, 0), roundsOf(item), greaterOf(...heldBy(item)), HELD),
        hint: roundsOf(item) ? undefined : roundsText(item) || undefined,
      },
      {
        ...CHARGE,
        hint: measuredChargeHint(item),
        doubtAmong: chargeDoubt('powderChargeGrains'),
      },
    ],
    { ...OF_SOME, doubtAmong: chargeDoubt('grainsOfSome') },
    'What is in these rounds, whatever the load says today',
    {
      ...POWDER,
      doubtAmong: (name, batch, document) =>
        powderDoubt(textOf(name)) ??
        otherPowderDoubt(
          textOf(name),
          numberOr(batch.powderChargeGrains, 0),
          knownOfItsLoad(batch, document),
          knownOfBatch(batch, document),
        ),
    },
    { ...BULLET, doubtAmong: ofTheseRounds(notesDoubt) },
    { ...WEIGHT, required: false },
    part('primer', 'Primer', undefined, { doubtAmong: partOfBatch }),
    part('brass', 'Brass', undefined, { doubtAmong: partOfBatch }),
    'Cartridge measurements',
    [
      ofRounds(item, 'coal', optionalNumber('coalMm', 'COAL (mm)', 'COAL', NOT_NEGATIVE, null)),
      ofRounds(item, 'cbto', optionalNumber('cbtoMm', 'CBTO (mm)', 'CBTO', NOT_NEGATIVE, null)),
    ],
    [
      optionalNumber('shoulderBumpMm', 'Shoulder bump (mm)', 'Shoulder bump', {}, null),
      optionalNumber('neckTensionMm', 'Neck tension (mm)', 'Neck tension', NOT_NEGATIVE, null),
    ],
    [
      ofRounds(
        item,
        'case_length',
        optionalNumber('caseLengthMm', 'Case length (mm)', 'Case length', NOT_NEGATIVE, null),
      ),
      optionalNumber('annealCycle', 'Anneal cycle', 'Anneal cycle', { min: 0, whole: true }, null),
    ],
    NOTES,
  ]),
  note: ({ photoUri, photoMediaId }) =>
    photoUri || photoMediaId ? 'Linked photo and extraction history will be preserved.' : undefined,
};
