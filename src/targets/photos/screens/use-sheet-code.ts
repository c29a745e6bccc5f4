import { useEffect, useState } from 'react';
import { useCore } from '../../../core/core-context';
import type { PixelPoint } from '../homography';
import type { TargetPhotoOriginal } from '../photo-original';

/** Where the photo shows the code of its sheet; null while that isn't known. */
export function useSheetCode({ originalUri, target: { qrPayload } }: TargetPhotoOriginal): PixelPoint | null {
  const { codeScanner } = useCore().platform;
  const [found, setFound] = useState<{ uri: string; place: PixelPoint | null }>();
  useEffect(() => {
    let isWanted = true;
    codeScanner
      .findCode(originalUri, qrPayload)
      .catch(() => null) // The photo may be on another phone.
      .then((place) => isWanted && setFound({ uri: originalUri, place }));
    return () => {
      isWanted = false;
    };
  }, [codeScanner, originalUri, qrPayload]);
  return found?.uri === originalUri ? found.place : null;
}
