import { useEffect, useState } from 'react';
import { useCore } from '../../../core/core-context';
import type { CodeScanner, FoundCode } from '../../../platform/code-scanner';
import { remembered } from '../../../shared/remembered';
import type { SheetCodes } from '../corner-signs';
import type { TargetPhotoOriginal } from '../photo-original';
import { provesSheet } from '../photo-tie';
import { codeOnPaper } from '../swapped-sheet';

const codesOf = remembered((_: CodeScanner) => new Map<string, Promise<FoundCode[]>>());

const UNKNOWN: SheetCodes = { own: [], others: [] };

/** What the photo's record tells by itself; null where only the photo does. */
export const knownCodes = ({ codePlace }: TargetPhotoOriginal): SheetCodes | null =>
  codePlace ? { own: [codePlace], others: [] } : null;

/** Where the photo shows the code of its sheet, or of others. A photo never changes, and is searched once. */
export async function findSheetCodes(
  codeScanner: CodeScanner,
  original: TargetPhotoOriginal,
): Promise<SheetCodes> {
  const known = knownCodes(original);
  if (known) return known;
  const { originalUri, target } = original;
  const codes = codesOf(codeScanner);
  const searching = codes.get(originalUri) ?? codeScanner.findCodes(originalUri);
  codes.set(originalUri, searching);
  try {
    const found = await searching;
    const placesOf = (isMeant: (text: string) => boolean) =>
      found.flatMap(({ text, middle }) => (middle && isMeant(text) ? [middle] : []));
    const isOwn = (text: string) => provesSheet(text, target);
    return {
      own: placesOf(isOwn),
      // A code that was noted for this paper may be its own, whatever it says.
      others: placesOf((text) => !isOwn(text) && text !== codeOnPaper(original)),
    };
  } catch {
    codes.delete(originalUri); // The photo may be on another phone.
    return UNKNOWN;
  }
}

/** The same for a page; none while they aren't known. */
export function useSheetCodes(original: TargetPhotoOriginal): SheetCodes {
  const { codeScanner } = useCore().platform;
  const [found, setFound] = useState<{ id: string; codes: SheetCodes }>();
  useEffect(() => {
    let isWanted = true;
    void findSheetCodes(codeScanner, original).then(
      (codes) => isWanted && setFound({ id: original.id, codes }),
    );
    return () => {
      isWanted = false;
    };
  }, [codeScanner, original]);
  return knownCodes(original) ?? (found?.id === original.id ? found.codes : UNKNOWN);
}
