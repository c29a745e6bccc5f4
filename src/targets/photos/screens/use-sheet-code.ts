import { useEffect, useState } from 'react';
import { useCore } from '../../../core/core-context';
import type { CodeScanner } from '../../../platform/code-scanner';
import { remembered } from '../../../shared/remembered';
import type { PixelPoint } from '../homography';
import type { TargetPhotoOriginal } from '../photo-original';

const codesOf = remembered((_: CodeScanner) => new Map<string, Promise<PixelPoint | null>>());

/** Where the photo shows the code of its sheet; null where it can't be found. A photo never changes, and is searched once. */
export async function findSheetCode(
  codeScanner: CodeScanner,
  { codePlace, originalUri, target: { qrPayload } }: TargetPhotoOriginal,
): Promise<PixelPoint | null> {
  if (codePlace) return codePlace;
  const codes = codesOf(codeScanner);
  const key = `${originalUri} ${qrPayload}`;
  const known = codes.get(key);
  if (known) return known;
  const found = codeScanner.findCode(originalUri, qrPayload).catch(() => {
    codes.delete(key); // The photo may be on another phone.
    return null;
  });
  codes.set(key, found);
  return found;
}

/** The same for a page; null while that isn't known. */
export function useSheetCode(original: TargetPhotoOriginal): PixelPoint | null {
  const { codeScanner } = useCore().platform;
  const { codePlace, originalUri } = original;
  const [found, setFound] = useState<{ uri: string; place: PixelPoint | null }>();
  useEffect(() => {
    let isWanted = true;
    void findSheetCode(codeScanner, original).then(
      (place) => isWanted && setFound({ uri: originalUri, place }),
    );
    return () => {
      isWanted = false;
    };
  }, [codeScanner, original, originalUri]);
  return codePlace ?? (found?.uri === originalUri ? found.place : null);
}
