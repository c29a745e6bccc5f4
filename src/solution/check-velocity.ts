import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import { answerTo, withConfirmed } from '../records/called-right';
import type { FormRequest } from '../records/form-requests';
import { formerBarrelText } from '../records/provenance';
import { velocityText } from '../shared/units';
import { firingContext } from './firing-context';

interface FormerVelocity {
  loadId: string;
  /** What the shooter must know of it. */
  text: string;
  velocity: string;
  /** What is kept once the shooter has said that it holds: with the next barrel, that is another matter. */
  answer: string;
}

/** The velocity in use, where it is that of a former barrel; null once it was measured again, or holds. */
export function formerVelocity(document: LocalData): FormerVelocity | null {
  const { activeRifle, activeLoad, calibratedLoad } = firingContext(document);
  if (!activeRifle || !activeLoad) return null;
  const { id: loadId, muzzleVelocityFps } = activeLoad;
  const changedAt = activeRifle.formerBarrels?.at(-1)?.until;
  const answer = answerTo(`${muzzleVelocityFps} fps holds since ${changedAt}`, loadId);
  // What a calibration has put in its place tells of its own barrel.
  const isInUse = calibratedLoad?.muzzleVelocityFps === muzzleVelocityFps;
  if (!changedAt || !isInUse || document.confirmedChanges.includes(answer)) return null;
  const velocity = velocityText(muzzleVelocityFps, document.settings);
  const text = formerBarrelText(activeLoad, document.chronographSessions, activeRifle, velocity);
  return text ? { loadId, velocity, answer, text } : null;
}

/** Only the owner knows whether it was measured since, or the record alone was corrected. */
export function checkVelocity(
  core: Pick<Core, 'documents' | 'platform'>,
  openForm: (request: FormRequest) => void,
): void {
  const { documents } = core;
  const former = formerVelocity(documents.latest());
  if (!former) return;
  const { loadId, velocity, text, answer } = former;
  dialogsInChosenUnits(core).show({
    title: `Does ${velocity} hold for this barrel?`,
    message: `${text} Another barrel, or a shorter one, gives another velocity, and then the clicks are wrong at every distance beyond the zero.\n\nMeasure again with this one. If you have, or only corrected what the record says of the barrel, it holds.`,
    dismissable: true,
    // Pressed out of habit, the main button must say nothing of the velocity.
    buttons: [
      { label: 'LATER' },
      {
        label: 'ENTER ANOTHER',
        look: 'cancel',
        onPress: () => openForm({ kind: 'load', id: loadId, doubtful: 'velocity' }),
      },
      {
        label: 'IT HOLDS',
        look: 'cancel',
        onPress: () => documents.update(withConfirmed([answer])),
      },
    ],
  });
}
