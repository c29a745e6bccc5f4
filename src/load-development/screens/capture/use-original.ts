import { useEffect, useState } from 'react';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import { useBench } from '../bench-context';

/** Where the file of a piece of evidence lies: null when this phone doesn't have it, undefined until that is known. */
export function useOriginal(evidence: EvidenceEnvelope): string | null | undefined {
  const { attachments } = useBench();
  const [original, setOriginal] = useState<string | null>();
  useEffect(() => {
    let isWanted = true;
    attachments
      .originalOf(evidence)
      .catch(() => null)
      .then((uri) => isWanted && setOriginal(uri));
    return () => {
      isWanted = false;
    };
  }, [attachments, evidence]);
  return original;
}
