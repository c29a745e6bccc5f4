/*
 * Turns the visual settings of a set into the style of its pages. The width of the heavy lines is
 * a function of its own because the drawing of the aiming mark needs the same number as the style;
 * if the two differed, the mark would no longer have the size it was drawn for.
 */
import { VISIBLE_LINES } from '../../../targets/library/aiming-marks';
import type { DevelopmentTargetVisualSettings } from './visual-settings';

const INK = '#10263e';

/**
 * Colours the aiming mark alone; frames and texts keep their ink.
 */
const MARK_COLORS: Readonly<Record<DevelopmentTargetVisualSettings['colorMode'], string>> = {
  monochrome: '#000',
  orange: '#d94d00',
  blue: '#004c99',
};

/** How wide the aiming mark's heavy lines are, in hundredths of its size. */
export const heavyLine = ({ contrast, lowInk }: DevelopmentTargetVisualSettings): number =>
  contrast === 'high' && !lowInk ? VISIBLE_LINES.heavy : 3;

/** How a page of targets looks; lengths are in millimetres, those of the aiming mark in hundredths of its size. */
export function targetPageStyle(settings: DevelopmentTargetVisualSettings): string {
  const { colorMode, contrast, lowInk } = settings;
  const color = MARK_COLORS[colorMode];
  // Saving ink thins the heavy lines and the cell's frame, but not these. The frame's 0.25 and
  // 0.45 below are also used where the cell is drawn, and must change together.
  const fine = contrast === 'high' ? VISIBLE_LINES.fine : 1;
  return `
  text { fill: ${INK} }
  .strong { font-weight: 700 }
  .purpose { font-weight: 900; fill: #000 }
  .code { font-family: Consolas, monospace }
  .unused { font-weight: 900; opacity: 0.25 }
  .plain { font-weight: 400 }
  .paper { fill: #fff }
  .cell { fill: none; stroke: ${INK}; stroke-width: ${lowInk ? 0.25 : 0.45} }
  .grid { stroke: #004c99; stroke-opacity: 0.3; stroke-width: 0.18 }
  .head-rule { stroke: ${INK}; stroke-width: 0.6 }
  .rule, .box { fill: none; stroke: ${INK}; stroke-width: 0.25 }
  .lane { fill: ${INK} }
  .lane-text { fill: #fff; font-weight: 900 }
  .impact { fill: none; stroke: #64748b; stroke-width: 0.25; stroke-dasharray: 0.8 0.6 }
  .check { fill: none; stroke: #000; stroke-width: 0.4 }
  .check-text { font-size: 1.76px; font-weight: 700 }
  .aim { overflow: visible }
  .aim-heavy { fill: none; stroke: ${color}; stroke-width: ${heavyLine(settings)} }
  .aim-fine { fill: none; stroke: ${color}; stroke-width: ${fine} }
  .aim-dot { fill: ${color} }`;
}
