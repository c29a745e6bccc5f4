import type { TargetPaperSize } from '../page-specs';
import { gridSquareMm } from './artwork';
import { type GenericTargetDesignId, genericTargetDesign } from './designs';
import {
  GENERIC_TARGET_PHYSICAL_SIZES_MM,
  type GenericTargetInput,
  genericTargetPhysicalTargetCount,
  isPageCopies,
} from './generic-target';
import { type GenericTargetNumberUp, genericTargetLayout } from './layout';

/** What the user has set on the library's page. */
export interface LibraryChoices {
  readonly designId: GenericTargetDesignId;
  readonly paperSize: TargetPaperSize;
  readonly numberUp: GenericTargetNumberUp;
  readonly physicalSizeMm: number;
  /** As typed. */
  readonly copiesText: string;
  /** The promise to print at 100 %; it holds for the very target it was given for. */
  readonly actualSizeAcknowledged: boolean;
}

export const INITIAL_CHOICES: LibraryChoices = {
  designId: 'open-circle',
  paperSize: 'a4',
  numberUp: 4,
  physicalSizeMm: 40,
  copiesText: '1',
  actualSizeAcknowledged: false,
};

/** The printed sizes that fit on the page, from the smallest up. */
export function offeredSizes({ paperSize, numberUp }: LibraryChoices): number[] {
  const { maximumPhysicalSizeMm } = genericTargetLayout(paperSize, numberUp);
  return GENERIC_TARGET_PHYSICAL_SIZES_MM.filter((size) => size <= maximumPhysicalSizeMm);
}

type Output = Pick<LibraryChoices, 'designId' | 'paperSize' | 'numberUp' | 'physicalSizeMm'>;

/** Another target than before: its size is one that fits, and the promise is asked for again. */
export function changeOutput(choices: LibraryChoices, change: Partial<Output>): LibraryChoices {
  const changed = { ...choices, ...change, actualSizeAcknowledged: false };
  const largest = offeredSizes(changed).at(-1)!;
  return { ...changed, physicalSizeMm: Math.min(changed.physicalSizeMm, largest) };
}

/** A design comes in the largest offered size that isn't above its own. */
export function chooseDesign(choices: LibraryChoices, designId: GenericTargetDesignId): LibraryChoices {
  const { defaultPhysicalSizeMm } = genericTargetDesign(designId);
  // Every page has room for the smallest size, which is below that of any design.
  const physicalSizeMm = offeredSizes(choices).findLast((size) => size <= defaultPhysicalSizeMm)!;
  return changeOutput(choices, { designId, physicalSizeMm });
}

/** At this size, one square of a drawn grid is a click of 0.1 MRAD at 100 m. */
const SIZE_FOR_MRAD_MM = 100;

/** What the squares of a tracking or trajectory grid are in clicks, for whoever counts them; empty for other designs. */
export function squaresText(choices: LibraryChoices): string {
  const { designId, physicalSizeMm } = choices;
  const design = genericTargetDesign(designId);
  if (design.developmentPreset) return '';
  const told = `One square is ${gridSquareMm(design, physicalSizeMm)} mm. At 100 m, a click of 0.1 MRAD is 10 mm, and one of ¼ MOA 7.3 mm.`;
  if (physicalSizeMm === SIZE_FOR_MRAD_MM) return told;
  const way = offeredSizes(choices).includes(SIZE_FOR_MRAD_MM) ? '' : '1-UP and ';
  return `${told} For squares of 10 mm, choose ${way}${SIZE_FOR_MRAD_MM} mm.`;
}

const PLAIN_NUMBER = /^\d+(\.\d*)?$/;

/** The pages to print; null until the copies are a whole number within the limit. */
export function chosenTarget({ copiesText, ...choices }: LibraryChoices): GenericTargetInput | null {
  const typed = copiesText.trim();
  const pageCopies = PLAIN_NUMBER.test(typed) ? Number(typed) : 0;
  if (!isPageCopies(pageCopies)) return null;
  const { designId, paperSize, numberUp, physicalSizeMm } = choices;
  return { designId, paperSize, numberUp, physicalSizeMm, pageCopies };
}

export function outputSummary(target: GenericTargetInput | null): string {
  if (!target) return 'Enter a whole page-copy count from 1 to 50.';
  return [
    genericTargetDesign(target.designId).label,
    `${target.physicalSizeMm} mm`,
    `${target.numberUp}-up ${target.paperSize.toUpperCase()}`,
    `${target.pageCopies} page copy/copies`,
    `${genericTargetPhysicalTargetCount(target)} physical target(s).`,
  ].join(' · ');
}
