import type { LocalData } from '../../document/local-data';
import { findRangeDay } from '../ledger/ledger-lookup';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import { begunRangeDays, nameWithTime, rangeDayInUse } from './lifecycle';

type Days = Pick<LocalData, 'calibration' | 'rangeDayId'>;

const PLACE = 'DOPE in MY WORKSPACE';

/** What another phone has made of this one's Range Days, for whoever expects them as they were. */
export function rangeDaysMet(local: Days, joined: Days): string[] {
  const [before, now] = [local, joined].map((document) =>
    rangeDayInUse(document.calibration, document.rangeDayId),
  );
  const begun = begunRangeDays(joined.calibration);
  const outlived = begun.filter(({ id }) =>
    findRangeDay(local.calibration, id)?.events.some(({ type }) => type === 'completed'),
  );
  const told = outlived.map((day) => {
    const next =
      day === now
        ? `${PLACE} shows its shots. If it is over, end it there.`
        : 'It waits until the one in use has ended.';
    return `The Range Day ${nameWithTime(day)} was ended while another phone was still shooting it, so it goes on. ${next}`;
  });
  const isAsTold = before?.id === now?.id || outlived.some((day) => day === now);
  return before && !isAsTold ? [...told, ...changeText(joined, before, now, begun)] : told;
}

function changeText(
  { calibration }: Days,
  before: CalibrationRangeDay,
  now: CalibrationRangeDay | null | undefined,
  begun: readonly CalibrationRangeDay[],
): string[] {
  const name = nameWithTime(before);
  if (now && begun.some(({ id }) => id === before.id)) {
    return [
      `The Range Day ${nameWithTime(now)} was begun on another phone and has shots with the same load, so it is in use here, too. Nothing was shot on ${name}: that one waits until the other has ended.`,
    ];
  }
  if (before.rows.every(({ id }) => shotOfRow(calibration, id))) return [];
  const next = now
    ? `The one in use is now ${nameWithTime(now)}.`
    : `To shoot the rest, plan a new one: ${PLACE}.`;
  return [`Another phone has ended the Range Day ${name} early. What was shot on it is kept. ${next}`];
}
