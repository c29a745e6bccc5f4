import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { loadsToNameAtZero } from '../calibration/shots/zero/zero-texts';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import { nameAmong } from '../records/names/name-among';
import { distanceText } from '../shared/units';

/** The zero of which somebody has to say with which load it was found; empty where that is known. */
export function zeroWithoutLoad(document: LocalData): string {
  const { lastSolution: solution } = document;
  return solution && loadsToNameAtZero(document, solution).length > 0
    ? `${solution.rifleId} ${solution.inputs.zeroDistanceM}`
    : '';
}

/** Whoever has zeroed the scope at another distance did so with one load. By that, the clicks of the others follow from what is known of them. */
export function askZeroedWith({ documents, platform }: Pick<Core, 'documents' | 'platform'>): void {
  const document = documents.latest();
  const { lastSolution: solution, settings } = document;
  if (!solution) return;
  const zero = distanceText(solution.inputs.zeroDistanceM, settings);
  dialogsInChosenUnits({ documents, platform }).show({
    title: `With which load is the scope zeroed at ${zero}?`,
    message: `The rifle’s record has its zero at ${zero} by now. Its loads may hit elsewhere there: the clicks for each of them count from the one that hits with the scales at 0.`,
    dismissable: true,
    buttons: [
      // Pressed out of habit, the main button must say nothing of the zero.
      { label: 'LATER' },
      ...loadsToNameAtZero(document, solution).map((load) => ({
        label: nameAmong('load', load, document).toUpperCase(),
        look: 'cancel' as const,
        onPress: () => documents.update((now) => withWordOnZero(now, { ...solution, loadId: load.id }, true)),
      })),
    ],
  });
}
