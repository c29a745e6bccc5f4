import type { AppPlace } from '../../core/navigation';

interface PrintedPaper {
  /** How its codes begin. */
  code: 'QNT1' | 'QNR1' | 'LD1';
  /** Said to whoever shows it elsewhere. */
  message: string;
  place: Partial<AppPlace>;
}

/** What the app prints codes on, and where each belongs. */
const PRINTED: readonly PrintedPaper[] = [
  {
    code: 'QNT1',
    message:
      'This is a calibration sheet. Photograph it in MY WORKSPACE, under DOPE: there the photo goes to the shot that was fired at it.',
    place: { tab: 'records', recordTab: 'dope' },
  },
  {
    code: 'QNR1',
    message:
      'This is a reloading worksheet. Photograph it in MY WORKSPACE, under Reloading: there its values go into a batch.',
    place: { tab: 'records', recordTab: 'reloading' },
  },
  {
    code: 'LD1',
    message:
      'This target was printed by load development, and isn’t measured from a photo. Measure its group on the paper, and enter it in LOAD DEVELOPMENT, at its test point under RESULTS.',
    place: { tab: 'development' },
  },
];

const paperOf = (code: string): PrintedPaper | undefined =>
  PRINTED.find((paper) => code.toUpperCase().startsWith(`${paper.code}|`));

/** Whether the app itself prints such codes: others may lie beside them on a photo. */
export const isPrintedCode = (code: string): boolean => paperOf(code) !== undefined;

/** What the code was printed on, unless it is read where it belongs. */
export function printedElsewhere(code: string, own: PrintedPaper['code']): PrintedPaper | undefined {
  const paper = paperOf(code);
  return paper?.code === own ? undefined : paper;
}
