import { makeId } from '../../shared/ids';
import type { FiducialCorner } from '../calibration/geometry';
import type { PixelPoint } from './homography';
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
