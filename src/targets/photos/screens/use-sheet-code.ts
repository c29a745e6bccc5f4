import { useEffect, useState } from 'react';
import { useCore } from '../../../core/core-context';
import type { CodeScanner } from '../../../platform/code-scanner';
import type { PixelPoint } from '../homography';
import type { TargetPhotoOriginal } from '../photo-original';

/** Where the photo shows the code of its sheet; null where it can't be found. */
export const findSheetCode = (
  codeScanner: CodeScanner,
  originalUri: string,
  qrPayload: string,
): Promise<PixelPoint | null> => codeScanner.findCode(originalUri, qrPayload).catch(() => null); // The photo may be on another phone.

/** The same for a page; null while that isn't known. */
export function useSheetCode({ originalUri, target: { qrPayload } }: TargetPhotoOriginal): PixelPoint | null {
  const { codeScanner } = useCore().platform;
  const [found, setFound] = useState<{ uri: string; place: PixelPoint | null }>();
  useEffect(() => {
    let isWanted = true;
    void findSheetCode(codeScanner, originalUri, qrPayload).then(
      (place) => isWanted && setFound({ uri: originalUri, place }),
    );
    return () => {
      isWanted = false;
    };
  }, [codeScanner, originalUri, qrPayload]);
  return found?.uri === originalUri ? found.place : null;
}
