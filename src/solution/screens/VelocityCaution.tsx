import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { createDevelopedVelocities } from '../../records/retold-velocities';
import { isReadLater } from '../../shared/read-later';
import { openVelocity } from '../check-velocity';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

/** Tells where the load's velocity is that of a former barrel, or was measured otherwise since. */
export function VelocityCaution() {
  const { checkVelocity } = useSubject(createSolution);
  const developed = useStore(useSubject(createDevelopedVelocities), ({ byLoad }) => byLoad);
  // The first screen doesn't wait for years of sessions, and is drawn again once they are read.
  const text = useDocument((document) =>
    isReadLater(document.chronographSessions) ? undefined : openVelocity(document, developed)?.text,
  );
  return text ? <CautionLine onPress={checkVelocity} onStrong text={text} /> : null;
}
