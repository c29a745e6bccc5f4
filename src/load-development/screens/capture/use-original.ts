import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import { useBench } from '../bench-context';

/** Where the file of a piece of evidence lies: null when this phone doesn't have it, undefined until that is known. */
export function useOriginal(evidence: EvidenceEnvelope): string | null | undefined {
  const { attachments, sync, ownerRestore } = useBench();
  const [original, setOriginal] = useState<string | null>();
  // A file may arrive long after its record.
  const synchronized = useStore(sync);
  const restored = useStore(ownerRestore);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is looked for again whenever something has arrived.
  useEffect(() => {
    let isWanted = true;
    attachments
      .originalOf(evidence)
      .catch(() => null)
      .then((uri) => isWanted && setOriginal(uri));
    return () => {
      isWanted = false;
    };
  }, [attachments, evidence, synchronized, restored]);
  return original;
}
