import { useEffect, useState } from 'react';
import { useCore, useDocument } from '../../../core/core-context';
import type { CodeScanner } from '../../../platform/code-scanner';
import { remembered } from '../../../shared/remembered';
import type { SheetCode } from '../corner-signs';
import type { TargetPhotoOriginal } from '../photo-original';

const codesOf = remembered((_: CodeScanner) => new Map<string, Promise<SheetCode>>());

/** Where the photo shows the code of its sheet. A photo never changes, and is searched once. */
export function findSheetCode(
  codeScanner: CodeScanner,
  originalUri: string,
  qrPayload: string,
): Promise<SheetCode> {
  const codes = codesOf(codeScanner);
  const key = `${originalUri} ${qrPayload}`;
  const known = codes.get(key);
  if (known) return known;
  const found = codeScanner.findCode(originalUri, qrPayload).catch((): SheetCode => {
    codes.delete(key); // The photo may be on another phone.
    return 'unseen';
  });
  codes.set(key, found);
  return found;
}

/** The same for a page, also by what was found on the phone that has the photo; null while that isn't known. */
export function useSheetCode({ id, originalUri, target: { qrPayload } }: TargetPhotoOriginal): SheetCode {
  const { codeScanner } = useCore().platform;
  const told = useDocument(
    ({ targetPhotoWorkspace: { evidenceRecords } }) =>
      evidenceRecords.findLast(({ photoId, sheetCode }) => photoId === id && sheetCode)?.sheetCode,
  );
  const [found, setFound] = useState<{ uri: string; place: SheetCode }>();
  useEffect(() => {
    let isWanted = true;
    void findSheetCode(codeScanner, originalUri, qrPayload).then(
      (place) => isWanted && setFound({ uri: originalUri, place }),
    );
    return () => {
      isWanted = false;
    };
  }, [codeScanner, originalUri, qrPayload]);
  return told ?? (found?.uri === originalUri ? found.place : null);
}
