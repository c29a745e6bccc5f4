import { makeId } from '../../shared/ids';
import type { FiducialCorner } from '../calibration/geometry';
import type { PixelPoint } from './homography';
import type { Mark } from './marks';
import type { ReviewStep } from './review/reduce';

/** What a tap on the photo marks. */
export type AnnotationTool = 'none' | `fiducial:${FiducialCorner}` | 'aim' | 'shot' | `move:${string}`;

/** The marks stand beside their corners on the paper. */
export const TOOL_CHOICES: readonly { value: AnnotationTool; label: string }[] = [
  { value: 'fiducial:top-left', label: 'TL ●' },
  { value: 'fiducial:top-right', label: 'TR ▲' },
  { value: 'fiducial:bottom-left', label: 'BL ✕' },
  { value: 'fiducial:bottom-right', label: 'BR ▣' },
  { value: 'aim', label: 'AIM' },
  { value: 'shot', label: '+ SHOTS' },
];

/** What is marked with them, for whoever has never heard of a fiducial. */
const SUBJECTS: Readonly<Record<string, string>> = {
  'fiducial:top-left': 'the circle with a dot (TL)',
  'fiducial:top-right': 'the triangle (TR)',
  'fiducial:bottom-left': 'the cross (BL)',
  'fiducial:bottom-right': 'the square within a square (BR)',
  aim: 'the point that you aimed at',
  shot: 'a bullet hole of this shot',
};

export const subjectOf = (tool: AnnotationTool): string => SUBJECTS[tool] ?? 'where this shot hit';

/** What a finger on the photo means without a tool: the first mark that is missing, or one more hole. */
export interface NextMark {
  tool: AnnotationTool;
  /** A finger that rests sets it. What begins the marks is asked about, and so are holes: they lie beside each other, and beside the aim. */
  isAtHand: boolean;
}

export function nextMark(marks: readonly Mark[]): NextMark {
  const tool = TOOL_CHOICES.find(({ value }) => marks.every((mark) => mark.tool !== value))!.value;
  return { tool, isAtHand: marks.length > 0 && tool !== 'shot' };
}

/** What to do with the photo now. */
export function nextMarkText(tool: AnnotationTool, marks: readonly Mark[]): string {
  if (tool === 'shot') return 'Touch each hole of this shot.';
  if (tool !== 'none') return `Touch ${subjectOf(tool)}.`;
  const next = nextMark(marks);
  if (next.tool === 'shot' && marks.some(({ kind }) => kind === 'shot')) {
    return 'Drag a mark that is off, or touch a hole that is missing.';
  }
  return `Next: ${subjectOf(next.tool)}. ${next.isAtHand ? 'Hold your finger on it' : 'Touch it'}.`;
}

/** A shot that is moved is known by its number on the photo. */
export function toolText(tool: AnnotationTool, shots: readonly { id: string }[]): string {
  const moved = shots.findIndex(({ id }) => tool === `move:${id}`);
  return moved < 0 ? tool.toUpperCase() : `MOVE SHOT ${moved + 1}`;
}

/** What is confirmed when the tool marks this point. */
export function stepOfTool(tool: AnnotationTool, pixel: PixelPoint): ReviewStep | null {
  const [kind, subject = ''] = tool.split(/:(.*)/s);
  switch (kind) {
    case 'fiducial':
      return { type: 'set_fiducial', corner: subject as FiducialCorner, pixel };
    case 'aim':
      return { type: 'confirm_aim_point', pixel };
    case 'shot':
      return { type: 'add_shot_marker', id: makeId('shot-marker'), pixel };
    case 'move':
      return { type: 'move_shot_marker', id: subject, pixel };
    default:
      return null;
  }
}
