import { useDocument, useSubject } from '../../core/core-context';
import { useDeveloped } from '../../records/screens/RetoldVelocity';
import { isReadLater } from '../../shared/read-later';
import { withChosenUnits } from '../../shared/units';
import { createSolution } from '../solution';
import { openInUse } from '../velocity-in-use';
import { CautionLine } from './CautionLine';

/** Tells where the velocity in use may not be that of what is fired, in the words of the load's card. */
export function VelocityCaution() {
  const { checkVelocity } = useSubject(createSolution);
  const developed = useDeveloped(useDocument((document) => document.activeLoadId));
  const settings = useDocument((document) => document.settings);
  // The first screen doesn't wait for years of sessions, and is drawn again once they are read.
  const text = useDocument((document) =>
    isReadLater(document.chronographSessions) ? undefined : openInUse(document, developed)?.text,
  );
  return text ? (
    <CautionLine onPress={checkVelocity} onStrong text={withChosenUnits(text, settings)} />
  ) : null;
}
