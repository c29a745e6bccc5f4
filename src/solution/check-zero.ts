import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { timeOfNextStep } from '../calibration/ledger/ledger-time';
import { roundOf } from '../calibration/shots/same-round';
import { missText } from '../calibration/shots/shot-texts';
import { sightingOf } from '../calibration/shots/sighting';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import type { DialogButton } from '../platform/dialogs';
import { nameAmong } from '../records/load-words';
import type { LoadProfile } from '../records/record-types';
import { withChosenUnits } from '../shared/units';
import { listed } from '../shared/words';
import { clicksOf } from './seen-clicks';
import { zeroOfLoad } from './zero';
import { withZeroing } from './zeroing';

/** What the shooter must know of the zero that clicks count from; empty where the load hits there. */
export function zeroText(document: LocalData, solution: BallisticSolution): string {
  const zero = zeroOfLoad(document, solution);
  if (!zero || zero.state === 'hits') return '';
  const { loadName, values } = clicksOf(document, solution);
  const text =
    zero.state === 'misses'
      ? `${missText(zero.result, true)} Zeroed since?`
      : `The ${values.zeroDistanceM} m zero is ${confirmedWith(document, zero.hitting)}not confirmed with ${loadName}.`;
  return withChosenUnits(text, document.settings);
}

const confirmedWith = ({ loads }: LocalData, hitting: readonly LoadProfile[]): string =>
  hitting.length > 0 ? `that of ${listed(hitting.map((load) => nameAmong(loads, load)))}, ` : '';

/** Only the owner knows with which load the scope was zeroed; shots at that distance tell where another one hits. */
export function checkZero(core: Pick<Core, 'documents' | 'platform'>): void {
  const { documents } = core;
  const document = documents.latest();
  const { lastSolution: solution } = document;
  const zero = solution && zeroOfLoad(document, solution);
  if (!zero || zero.state === 'hits') return;
  const { rifleId, loadId, loadName, values } = clicksOf(document, solution);
  const { zeroDistanceM } = values;
  const keep = (isNew: boolean) => () =>
    documents.update((now) => {
      const at = timeOfNextStep(now.calibration);
      const load = now.loads.find(({ id }) => id === loadId);
      const said = { ...sightingOf(now, solution), rifleId, loadId, round: load && roundOf(load), at, isNew };
      return { ...now, zeroings: withZeroing(now.zeroings, said) };
    });
  // Pressed out of habit, the main button must say nothing of the zero.
  const buttons: DialogButton[] = [{ label: 'LATER' }];
  if (zero.state === 'unknown' && zero.hitting.length > 0) {
    buttons.push({ label: 'IT HITS THERE, TOO', onPress: keep(false) });
  }
  buttons.push({ label: 'ZEROED WITH THIS LOAD', onPress: keep(true) });
  dialogsInChosenUnits(core).show({
    title: `Does ${loadName} hit at the zero?`,
    message: `${zeroText(document, solution)}\n\nA load that hits elsewhere at ${zeroDistanceM} m misses by that angle at every distance.\n\nTo find out, shoot it there with the clicks for ${zeroDistanceM} m, press I USED / SHOT THIS SOLUTION and enter the result. What was entered last counts.`,
    dismissable: true,
    buttons,
  });
}
