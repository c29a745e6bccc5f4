import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import { activeLoad, activeRifle } from '../../records/active-pair';
import { firingCautions } from '../../records/load-cautions';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { distanceFirst } from '../../shared/units';
import {
  hasControlCharacter,
  LONGEST_LABEL,
  type PrintableTarget,
  type PrintableTargetContext,
} from '../../targets/calibration/printable-target';
import { printedLink } from '../../targets/photos/printed-targets';
import { lastShotAtSheet } from '../ledger/standing-shots';

export const plannedDistanceLabel = (
  distanceM: number,
  distanceUnit: DocumentSettings['distanceUnit'] = 'm',
): string => distanceFirst(`${distanceM} m`, distanceM, { distanceUnit });

export function targetLabels(
  rifle: Pick<RifleProfile, 'name'> | undefined,
  load: Pick<LoadProfile, 'name'> | undefined,
  distanceLabel?: string,
): PrintableTargetContext {
  return fittingLabels({
    profileLabel: rifle?.name,
    loadLabel: load?.name,
    distanceLabel,
  });
}

/** What a new sheet may be meant for: the rifle's zero, or whatever SOLUTION was last set to. */
export type SheetDistance = 'zero' | 'solution';

/**
 * What a sheet says that was neither shot at nor planned; the likelier distance comes first, and that which its paper names
 * already before any. Nobody means the example that a new phone begins with.
 */
export function distancesOfSheet(
  document: LocalData,
  { targetId, mode }: Pick<PrintableTarget, 'targetId' | 'mode'>,
): { value: SheetDistance; metres: number }[] {
  if (knownLabels(document, targetId)) return [];
  const { environment, environmentProvenance } = document;
  const { targetDistanceM } = environment;
  // Earlier releases didn't keep where a distance came from.
  const isExample =
    environmentProvenance.fields.targetDistanceM.source === 'default' &&
    targetDistanceM === createDefaultEnvironment().targetDistanceM;
  const solution = { value: 'solution', metres: isExample ? 0 : targetDistanceM } as const;
  const zero = { value: 'zero', metres: activeRifle(document)?.zeroDistanceM ?? 0 } as const;
  const isSame = Math.round(zero.metres) === Math.round(solution.metres);
  const both = mode === 'trajectory-validation' ? [solution, zero] : [zero, solution];
  const distances = (isSame ? [solution] : both).filter(({ metres }) => metres > 0);
  const { printedForM = 0 } = printedLink(document, targetId) ?? {};
  const onPaper = distances.filter(({ metres }) => Math.round(metres) === Math.round(printedForM));
  return [...new Set([...onPaper, ...distances])];
}

export const sheetDistanceLabel = (
  metres: number,
  settings: Pick<DocumentSettings, 'distanceUnit'>,
): string => distanceFirst(`${Math.round(metres)} m`, metres, settings);

/** What a sheet says of itself: whose shot it holds, else what it is planned for, else what it is meant for. */
export function labelsOfSheet(
  document: LocalData,
  sheet: Pick<PrintableTarget, 'targetId' | 'mode'>,
  chosen: SheetDistance | null,
): PrintableTargetContext {
  const known = knownLabels(document, sheet.targetId);
  if (known) return known;
  const pair = { rifle: activeRifle(document), load: activeLoad(document) };
  return labelsAt(document, pair, chosenDistanceM(document, sheet, chosen));
}

const labelsAt = (
  document: LocalData,
  { rifle, load }: { rifle?: RifleProfile; load?: LoadProfile },
  distanceM: number | undefined,
): PrintableTargetContext => ({
  ...targetLabels(
    rifle,
    asPrinted(load, document),
    // The paper has a line to write it on.
    distanceM === undefined ? undefined : sheetDistanceLabel(distanceM, document.settings),
  ),
  distanceM,
});

/** The distance that a new sheet names; undefined for one whose shot or plan says it, and where nobody has said any. */
export function chosenDistanceM(
  document: LocalData,
  sheet: Pick<PrintableTarget, 'targetId' | 'mode'>,
  chosen: SheetDistance | null,
): number | undefined {
  const distances = distancesOfSheet(document, sheet);
  return (distances.find(({ value }) => value === chosen) ?? distances[0])?.metres;
}

/** Whoever fires at a sheet goes by the load that it names. */
const asPrinted = <Load extends Pick<LoadProfile, 'id' | 'name'>>(
  load: Load | undefined,
  document: LocalData,
) => {
  const known = document.loads.find(({ id }) => id === load?.id);
  const [caution] = known ? firingCautions(known, document) : [];
  return load && caution ? { name: `${caution.onPaper}: ${load.name}` } : load;
};

/** Whether a sheet holds the shot of another rifle or load than those in use: for these, a new one is printed. */
export function isSheetOfAnother(document: LocalData, targetId: string): boolean {
  const shot = lastShotAtSheet(document.calibration, targetId);
  const [rifle, load] = [activeRifle(document), activeLoad(document)];
  const isOther = (own: { id: string } | undefined, shotWith: { id: string }) =>
    own !== undefined && own.id !== shotWith.id;
  return shot !== undefined && (isOther(rifle, shot.snapshot.rifle) || isOther(load, shot.snapshot.load));
}

function knownLabels(document: LocalData, targetId: string): PrintableTargetContext | undefined {
  const { calibration } = document;
  const shot = lastShotAtSheet(calibration, targetId);
  if (isSheetOfAnother(document, targetId)) return undefined;
  return shot ? labelsAt(document, shot.snapshot, shot.target.distanceM) : plannedLabels(document, targetId);
}

/** What stands on a sheet that was made for a row of a Range Day. */
export const plannedLabels = (
  { calibration }: Pick<LocalData, 'calibration'>,
  targetId: string,
): PrintableTargetContext | undefined =>
  calibration.rangeDays.flatMap(({ rows }) => rows).find((row) => row.targetId === targetId)?.printableTarget
    ?.context;

/** The labels as far as they fit on the sheet: a long name must not keep a day from starting. */
export function fittingLabels(labels: Omit<PrintableTargetContext, 'distanceM'>): PrintableTargetContext {
  return Object.fromEntries(Object.entries(labels).map(([name, text]) => [name, fitting(text)]));
}

function fitting(text = ''): string {
  const printable = [...text].map((character) => (hasControlCharacter(character) ? ' ' : character)).join('');
  const label = printable.replace(/\s+/g, ' ').trim();
  const isHalved = /[\uD800-\uDBFF]$/; // an emoji that the cut would leave half of
  return label.slice(0, LONGEST_LABEL).replace(isHalved, '').trim();
}
