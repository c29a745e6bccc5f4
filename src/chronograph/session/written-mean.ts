import type { LocalData } from '../../document/local-data';
import { toldFps } from '../../records/names/load-words';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import { isOtherVelocity } from '../../records/velocity/other-velocity';
import { entriesOfMeasured } from '../../records/velocity/retold-velocities';
import { meanForLoad } from '../../records/velocity/session-figures';
import { tooFastText } from '../../records/velocity/too-fast';
import { figureTexts } from '../report-lines';
import { barrelDoubt } from './apply-doubts';
import type { EvidenceSession } from './evidence-session';
import type { SessionStep } from './session-step';

/**
 * What is said of a mean that was only written down, where its load says another one. Nothing is applied of it: its owner enters it in the
 * load, if it is right for that. Null where there is nothing to say.
 */
export function writtenMean(
  session: EvidenceSession,
  load: LoadProfile,
  document: Pick<LocalData, 'rifles' | 'loads' | 'settings'>,
): ({ message: string } & Pick<SessionStep, 'next'>) | null {
  const { id, muzzleVelocityFps } = load;
  const { settings, rifles } = document;
  const fps = meanForLoad(session);
  if (session.source !== 'manual' || fps === null || !isOtherVelocity(fps, muzzleVelocityFps)) return null;
  const { mean } = figureTexts(session, settings);
  const told = `These have a mean of ${mean}, and ${nameAmong('load', load, document)} has ${toldFps(muzzleVelocityFps, settings)}.`;
  const rifle = rifles.find((each) => each.id === load.rifleId);
  const doubt =
    barrelDoubt({ velocities: session, saved: session }, load, rifle)?.message ||
    tooFastText(fps, muzzleVelocityFps);
  // That comes first. The load’s card goes on to offer the mean, if it may be right there.
  if (doubt) return { message: `${told} ${doubt}` };
  return {
    message: `${told} If the mean is right for it, enter that in the load.`,
    next: {
      label: `ENTER ${mean}`,
      request: { kind: 'load', id, entries: entriesOfMeasured({ fps, sessionId: session.id }) },
    },
  };
}
