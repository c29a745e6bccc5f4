import type { Notice } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import type { FormRequest } from '../../records/form-requests';
import { goOnWith } from '../../records/forms/go-on-with';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import { formerRoundText, otherRecipeOf, type SavedRounds } from '../../records/rounds/former-recipes';
import { measuredWith } from '../../records/velocity/velocity-of-rounds';
import { type BoxQuestion, boxQuestion } from '../../reloading/book/boxes';
import { cautionOfBox, toldBoxes } from '../../reloading/book/rounds-at-hand';
import type { EvidenceSession } from './evidence-session';

/** Why a velocity isn't that of its load, by what has been said of the rounds; null where it may be. */
export function otherRounds(load: LoadProfile, saved: SavedRounds): Notice | null {
  const { fromBox = 'load' } = saved;
  if (fromBox === 'load') return null;
  if (fromBox === 'unknown') {
    return {
      title: 'Which rounds were these?',
      message: `Nobody knows from which box these rounds came, so their velocity isn’t used for ${load.name}.`,
    };
  }
  const then = otherRecipeOf(load, saved);
  return then
    ? {
        title: 'These are other rounds',
        message: `These rounds came from “${fromBox.name}” and had ${formerRoundText(then, load)}. ${load.name} has ${formerRoundText(load, then)} now, so their velocity isn’t used for it.`,
      }
    : null;
}

/** The way on for whoever shoots those rounds from now on; undefined where the load has their velocity, or nobody knows it. */
export function goOnWithBox(
  load: LoadProfile,
  session: EvidenceSession,
  { rifles }: Pick<LocalData, 'rifles'>,
): FormRequest | undefined {
  const { fromBox } = session;
  if (typeof fromBox !== 'object') return undefined;
  const measured = measuredWith(load, fromBox, { rifles, chronographSessions: [session] });
  return measured && goOnWith(load, fromBox, measured);
}

export interface ToldBoxes extends BoxQuestion {
  /** What speaks against firing the rest of the box that was named. */
  caution: string;
}

/** The boxes that measured rounds may have come from, with what stands at them. */
export function boxesOfRounds(
  load: LoadProfile | undefined,
  saved: SavedRounds,
  document: LocalData,
): ToldBoxes | null {
  const question = load && boxQuestion(load, saved, document);
  if (!question) return null;
  const { fromBox } = saved;
  return {
    ...question,
    choices: toldBoxes(question.choices, load, document),
    caution: (typeof fromBox === 'object' && cautionOfBox(fromBox.id, load, document)?.message) || '',
  };
}

/** Asked before anything is made of a velocity. */
export const unsaidRounds = (load: LoadProfile, saved: SavedRounds, document: LocalData): Notice | null =>
  !saved.fromBox && boxQuestion(load, saved, document)?.mustBeSaid
    ? {
        title: 'Which rounds were these?',
        message: `You have boxes of ${nameAmong('load', load, document)} with other rounds. Say first which ones these were.`,
      }
    : null;
