import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import { answerTo, withConfirmed } from '../records/called-right';
import type { FormRequest } from '../records/form-requests';
import { formerBarrelText, keptBeside, otherMean } from '../records/provenance';
import type { DevelopedByLoad, DevelopedVelocities } from '../records/retold-velocities';
import { isReadLater } from '../shared/read-later';
import { rememberedFor } from '../shared/remembered';
import { velocityText } from '../shared/units';
import { capitalized } from '../shared/words';
import type { SpokenDoubt } from './announcement';
import { firingContext } from './firing-context';

/** Why the velocity in use may be wrong, and what only the owner can say of it. */
interface OpenVelocity {
  /** What the shooter must know of it. */
  text: string;
  aloud: SpokenDoubt;
  question: { title: string; message: string };
  /** The load's form, where another one is entered. */
  other: { label: string; request: FormRequest };
  keep: string;
  /** What is kept once the shooter has said that it holds: with the next barrel or session, that is another matter. */
  answers: string[];
}

/** Null where neither a later session nor another barrel speaks against the velocity in use, or its owner has said that it holds. */
export function openVelocity(
  document: LocalData,
  developed: DevelopedByLoad = NONE_DEVELOPED,
): OpenVelocity | null {
  const isRebarrelled = !!firingContext(document).activeRifle?.formerBarrels?.length;
  // The voice waits for years of sessions only where the rifle has had another barrel.
  return isReadLater(document.chronographSessions) && !isRebarrelled
    ? null
    : judged({ ...document, developed });
}

const NONE_DEVELOPED: DevelopedByLoad = new Map();

const judged = rememberedFor<LocalData & { developed: DevelopedByLoad }, OpenVelocity | null>(
  [
    'rifles',
    'loads',
    'activeRifleId',
    'activeLoadId',
    'calibration',
    'confirmedChanges',
    'chronographSessions',
    'settings',
    'developed',
  ],
  ({ developed, ...document }) => {
    const { chronographSessions, confirmedChanges, settings } = document;
    const { activeRifle, activeLoad, calibratedLoad } = firingContext(document);
    // What a calibration has put in its place tells of its own barrel and rounds.
    if (!activeRifle || !activeLoad || calibratedLoad?.muzzleVelocityFps !== activeLoad.muzzleVelocityFps) {
      return null;
    }
    const { id, muzzleVelocityFps } = activeLoad;
    const velocity = velocityText(muzzleVelocityFps, settings);
    const changedAt = activeRifle.formerBarrels?.at(-1)?.until;
    const ofBarrel = changedAt ? [answerTo(`${muzzleVelocityFps} fps holds since ${changedAt}`, id)] : [];

    const measured = otherMean(activeLoad, chronographSessions, activeRifle);
    const kept = measured && keptBeside(activeLoad, measured);
    if (kept && !measured.isOverruled && !confirmedChanges.includes(kept)) {
      const measuredFps = velocityText(measured.fps, settings);
      const text = `${capitalized(measured.by)} measured ${measuredFps}, and this load says ${velocity}.`;
      return {
        text,
        aloud: { doubt: 'other velocity' },
        question: {
          title: `Is ${measuredFps} right for this load?`,
          message: `${text} With a wrong velocity, the clicks are wrong at every distance beyond the zero.\n\nKeep ${velocity} if those were other rounds, or the chronograph was off.`,
        },
        other: {
          label: `ENTER ${measuredFps}`,
          request: { kind: 'load', id, entries: { velocity: String(measured.fps) } },
        },
        keep: `NO, KEEP ${velocity}`,
        // They were fired with the barrel of now.
        answers: [kept, ...ofBarrel],
      };
    }

    if (ofBarrel.every((answer) => confirmedChanges.includes(answer))) return null;
    const text = formerBarrelText(activeLoad, chronographSessions, activeRifle, velocity, developed.get(id));
    return text
      ? {
          text,
          aloud: { doubt: 'former barrel' },
          question: {
            title: `Does ${velocity} hold for this barrel?`,
            message: `${text} Another barrel, or a shorter one, gives another velocity, and then the clicks are wrong at every distance beyond the zero.\n\nMeasure again with this one. If you have, or only corrected what the record says of the barrel, it holds.`,
          },
          other: { label: 'ENTER ANOTHER', request: { kind: 'load', id, doubtful: 'velocity' } },
          keep: 'IT HOLDS',
          answers: ofBarrel,
        }
      : null;
  },
);

/** Only the owner knows which velocity the load has. */
export function checkVelocity(
  core: Pick<Core, 'documents' | 'platform'> & { developed?: Pick<DevelopedVelocities, 'getState'> },
  openForm: (request: FormRequest) => void,
): void {
  const { documents, developed } = core;
  const open = openVelocity(documents.latest(), developed?.getState().byLoad);
  if (!open) return;
  const { question, other, keep, answers } = open;
  dialogsInChosenUnits(core).show({
    ...question,
    dismissable: true,
    // Pressed out of habit, the main button must say nothing of the velocity.
    buttons: [
      { label: 'LATER' },
      { label: other.label, look: 'cancel', onPress: () => openForm(other.request) },
      { label: keep, look: 'cancel', onPress: () => documents.update(withConfirmed(answers)) },
    ],
  });
}
