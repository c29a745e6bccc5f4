import type { RedrawPhoto } from '../platform/redraw-photo';
import type { PickedFilePorts } from './picked-file';

export interface FitPhotoPorts extends Pick<PickedFilePorts, 'files'> {
  redrawPhoto: RedrawPhoto;
}

/** As phones photograph: codes on a sheet can be read, and its holes measured within a tenth of a millimetre. */
const LONGEST_SIDE = 4096;
/** The best that fits. */
const QUALITIES = [0.9, 0.7];

/**
 * Puts a smaller JPEG in the place of a picked photo with more than `mostBytes`; true: it did. A photo that this device
 * can't make small enough stays as it is.
 */
export async function fitPhoto(
  { files, redrawPhoto }: FitPhotoPorts,
  uri: string,
  mostBytes: number,
): Promise<boolean> {
  if ((await files.info(uri)).size <= mostBytes) return false;
  for (const quality of QUALITIES) {
    const smaller = await redrawPhoto(uri, { longestSide: LONGEST_SIDE, quality }).catch(() => null);
    if (smaller === null) return false;
    const { size } = await files.info(smaller);
    // A phone without free space may write nothing, and not say so.
    if (size > 0 && size <= mostBytes) {
      await files.move(smaller, uri);
      return true;
    }
    await files.delete(smaller);
  }
  return false;
}
