import { useMemo } from 'react';
import { useDocument, useSubject } from '../../core/core-context';
import { activeLoad } from '../../records/active-pair';
import { newerCopyOf } from '../../records/profiles/newer-copy';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

/** What came after the copy in use, out of a file of the same sender. */
export function useNewerCopy() {
  const document = useDocument((now) => now);
  return useMemo(() => {
    const load = activeLoad(document);
    return load && newerCopyOf(load, document);
  }, [document]);
}

/** Says beside the clicks that their rifle’s sender has told more of it since. */
export function NewerCopy() {
  const { checkCopy } = useSubject(createSolution);
  const newer = useNewerCopy();
  return newer ? <CautionLine onPress={checkCopy} onStrong text={newer.text} /> : null;
}
