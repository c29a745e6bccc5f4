import { useEffect, useState } from 'react';
import { useCore } from '../../../core/core-context';
import type { ShownPhoto } from '../../../platform/photos';

/** One of the app's photos for the screen: null when this phone doesn't have it, undefined until that is known. */
export function useShownPhoto(uri: string): string | null | undefined {
  const { photos } = useCore().platform;
  const [found, setFound] = useState<{ uri: string; address: string | null }>();
  useEffect(() => {
    let shown: ShownPhoto | null = null;
    let isWanted = true;
    photos
      .show(uri)
      .catch(() => null)
      .then((photo) => {
        shown = photo;
        if (isWanted) setFound({ uri, address: photo?.address ?? null });
        else photo?.close();
      });
    return () => {
      isWanted = false;
      shown?.close();
    };
  }, [photos, uri]);
  return found?.uri === uri ? found.address : undefined;
}
