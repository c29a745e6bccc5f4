import type { Question } from '../../core/asking';
import { radiusDoubt } from '../../records/plausible/plausible-group';
import { roundTo } from '../../shared/numbers';
import { readTypedNumber } from '../../ui/form/typed-number';
import { inUnit } from '../../ui/form/typed-unit';
import type { TargetPhotoGroup } from './evidence/group';
import type { GroupMeasurement } from './review/draft';

/** A group measured on the paper, as it is typed. */
export interface GroupEntries {
  shotCount: string;
  extremeSpread: string;
  centreRight: string;
  centreHigh: string;
  meanRadius: string;
}

/** A ruler and the marks on a photo never differ by so many times, nor do they matter below so much. */
const OTHER_UNIT = { times: 5, leastMm: 5 };

function isOtherUnit(typedMm: number, markedMm: number): boolean {
  const times = typedMm / markedMm;
  const isManyTimes = times > OTHER_UNIT.times || (times > 0 && times < 1 / OTHER_UNIT.times);
  return isManyTimes && Math.abs(typedMm - markedMm) > OTHER_UNIT.leastMm;
}

/** Asked before what was measured on the paper takes the place of the marks. */
export function groupQuestion(measured: GroupMeasurement, marked: TargetPhotoGroup | null): Question | null {
  const doubt = radiusDoubt(measured.meanRadiusMm, measured.extremeSpreadMm);
  return doubt
    ? {
        title: 'Is the mean radius right?',
        message: doubt.message,
        confirm: 'YES, TAKE IT',
        cancel: 'CHANGE IT',
        isCancelFirst: true,
      }
    : otherThanMarkedQuestion(measured, marked);
}

/** Asked when what was measured on the paper looks like centimetres or inches beside the marks on the photo, or like a lost point. */
function otherThanMarkedQuestion(
  measured: GroupMeasurement,
  marked: TargetPhotoGroup | null,
): Question | null {
  const pairs = [
    ['extreme spread', measured.extremeSpreadMm, marked?.size?.extremeSpreadMm],
    ['mean radius', measured.meanRadiusMm, marked?.size?.meanRadiusMm],
    ['centre to the right', measured.centre?.horizontalRightMm, marked?.centre?.horizontalRightMm],
    ['centre above the aim', measured.centre?.verticalHighMm, marked?.centre?.verticalHighMm],
  ] as const;
  for (const [name, typedMm, markedMm] of pairs) {
    if (typedMm == null || markedMm == null || !isOtherUnit(typedMm, markedMm)) continue;
    return {
      title: 'Is it in the right unit?',
      message: `The ${name} is entered as ${typedMm} mm. The marks on the photo say ${roundTo(markedMm, 1)} mm, and what you enter takes their place.`,
      confirm: 'YES, TAKE IT',
      cancel: 'CHANGE IT',
      isCancelFirst: true,
    };
  }
  return null;
}

/** The fields of a photo with so many marked shots, before anything is typed. */
export const firstGroupEntries = (markedShots: number): GroupEntries => ({
  shotCount: markedShots > 0 ? String(markedShots) : '',
  extremeSpread: '',
  centreRight: '',
  centreHigh: '',
  meanRadius: '',
});

/** The fields of a group that was confirmed. */
export function entriesOf({
  shotCount,
  centre,
  extremeSpreadMm,
  meanRadiusMm,
}: GroupMeasurement): GroupEntries {
  const text = (value: number | null | undefined) => (value == null ? '' : String(value));
  return {
    shotCount: text(shotCount),
    extremeSpread: text(extremeSpreadMm),
    centreRight: text(centre?.horizontalRightMm),
    centreHigh: text(centre?.verticalHighMm),
    meanRadius: text(meanRadiusMm),
  };
}

/** Whether anything was measured: how many shots there are, the marks say by themselves. */
export const isMeasured = ({ shotCount, ...measured }: Partial<GroupEntries>): boolean =>
  Object.values(measured).some((typed) => typed.trim() !== '');

/** Asked before a review is saved without what was typed for it. */
export const UNCONFIRMED_GROUP: Question = {
  title: 'Shall it count what you typed?',
  message:
    'You typed a group that you measured on the paper, and haven’t confirmed it: so it doesn’t count. To let it count, press CONFIRM MANUAL MEASUREMENT first.',
  confirm: 'SAVE WITHOUT IT',
  cancel: 'LOOK AGAIN',
  isCancelFirst: true,
};

/** All that is measured on a sheet. */
export const MEASURED_IN = 'mm';

/** A blank counts as 0, and what can't be read is refused where it is needed. Many keypads have a comma and no point. */
const plainNumber = (typed: string): number =>
  typed.trim() ? (readTypedNumber(inUnit(typed, MEASURED_IN)) ?? Number.NaN) : 0;

/** Null when only half of the centre was typed. */
export function measurementOf(entries: GroupEntries): GroupMeasurement | null {
  const numberOrBlank = (typed: string): number | null => (typed.trim() ? plainNumber(typed) : null);
  const horizontalRightMm = numberOrBlank(entries.centreRight);
  const verticalHighMm = numberOrBlank(entries.centreHigh);
  if ((horizontalRightMm === null) !== (verticalHighMm === null)) return null;
  return {
    shotCount: plainNumber(entries.shotCount),
    centre:
      horizontalRightMm === null || verticalHighMm === null ? null : { horizontalRightMm, verticalHighMm },
    extremeSpreadMm: numberOrBlank(entries.extremeSpread),
    meanRadiusMm: numberOrBlank(entries.meanRadius),
  };
}
