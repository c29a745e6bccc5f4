/*
 * Builds the dialog that asks whether two results were measured on the same shots. The text takes
 * distance and rifle/load pair from the first result's shot alone, then tells each result by its
 * hit and firing time, in the units of the settings.
 */
import type { Notice } from '../../../core/asking';
import type { DocumentSettings } from '../../../document/local-data';
import { firedAtText } from '../../../records/shot-time';
import { withChosenUnits } from '../../../shared/units-in-text';
import { listed } from '../../../shared/words';
import type { ShotResult } from '../../ledger/shot-results';
import type { EnteredTwice } from '../entered-twice';
import { hitText } from '../result-texts';
import { distanceOf, pairName } from '../shot-texts';

/** "Two results at 600 m (Range rifle / Match load) may be of the same shots: 61 UP / 1 LEFT hit 40 cm high (1 JAN, 14:02)" */
export function enteredTwiceText({ first, again }: EnteredTwice, settings: DocumentSettings): string {
  const told = (result: ShotResult) =>
    `${withChosenUnits(hitText(result, true), settings)} (${firedAtText(result.shot)})`;
  // The Set drops a repeated description: two results with the same hit and the same time are told
  // once.
  return `Two results at ${distanceOf(first.shot, settings)} (${pairName(first.shot)}) may be of the same shots: ${listed([...new Set([first, again].map(told))])}. Until you say whether they are, they count as one group.`;
}

export const sameShotsQuestion = (twice: EnteredTwice, settings: DocumentSettings): Notice => ({
  title: 'Are these the same shots?',
  message: enteredTwiceText(twice, settings),
});
