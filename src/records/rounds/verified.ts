import { fieldTimeOf, withFieldsOf } from '../../document/items/fields';
import { itemsById } from '../../document/items/items';
import { metIn, type SettleChoices } from '../../document/join/join-fields';
import { preferStored } from '../../shared/prefer-stored';
import { storedText } from '../../shared/units';
import { listed } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { RECIPE, RECORD_FIELDS } from '../join/record-fields';
import { asCalledNow } from '../parts/part-names';
import type { LoadProfile } from '../record-types';
import { isOtherVelocity } from '../velocity/other-velocity';
import { type Driven, formerRoundText, isOtherRound, recipeAt } from './former-recipes';

// A load was verified with the rounds and values that it had then. Another one has proven nothing yet.

const g7Of = ({ bcG7, publishedBcG7 }: LoadProfile): number => bcG7 || publishedBcG7;

/** What a load had otherwise, where it hits elsewhere by now: "41.5 gr Harrier", "2720 fps". */
function otherIn(before: LoadProfile, load: LoadProfile, round: Driven = before): string[] {
  const then = asCalledNow(round, load);
  const { muzzleVelocityFps: fps } = before;
  return [
    isOtherRound(load, then) ? formerRoundText(then, load) : [],
    fps > 0 && isOtherVelocity(fps, load.muzzleVelocityFps) ? storedText(fps, 'fps') : [],
    g7Of(before) > 0 && g7Of(before) !== g7Of(load) ? `G7 ${g7Of(before)}` : [],
  ].flat();
}

/** What of an edited load was another one when its owner called it verified: small changes of its rounds add up. */
function otherWhenVerified(stored: LoadProfile, load: LoadProfile): string[] {
  const isCorrected = stored.recipeCorrectedAt !== load.recipeCorrectedAt;
  return otherIn(stored, load, isCorrected ? load : recipeAt(stored, fieldTimeOf(stored, 'verified')));
}

/** The edited loads, of which those that are another one by now wait to be verified. Whoever changes one needn't think of it. */
export const withVerifiedEnded = (before: readonly LoadProfile[], after: LoadProfile[]): LoadProfile[] =>
  preferStored(
    after,
    after.map((load, i) => {
      if (!load.verified || load === before[i]) return load;
      const old = itemsById(before).get(load.id) as LoadProfile | undefined;
      const isStillSaid = old?.verified && old.verifiedAt === load.verifiedAt;
      return isStillSaid && otherWhenVerified(old, load).length > 0 ? { ...load, verified: false } : load;
    }),
  );

/** What to say of a save that has ended that word, where it doesn't stand beside what was changed. */
export function verifiedEnded(before: LoadProfile, load: LoadProfile): string {
  const other = before.verified && !load.verified ? otherWhenVerified(before, load) : [];
  return other.length > 0 ? `It was verified with ${listed(other)}, and counts as not verified now.` : '';
}

/** What is asked where that word stands beside what is changed. */
export function verifiedDoubt(load: LoadProfile, stored: LoadProfile | undefined): Doubt | undefined {
  const other = load.verified && stored?.verified ? otherWhenVerified(stored, load) : [];
  return other.length > 0
    ? {
        message: `The load was verified with ${listed(other)}. Is it verified as it stands here, too?`,
        kept: 'YES, THIS ONE, TOO',
        answer: { label: 'NOT YET', enters: 'no' },
      }
    : undefined;
}

/** Whoever was asked that has said it anew. */
export const verifiedAnew = (load: LoadProfile, stored: LoadProfile, at: string): LoadProfile =>
  verifiedDoubt(load, stored) ? { ...load, verifiedAt: at } : load;

/** Where two phones’ changes meet, each has spoken of its own load: that word counts which is true of the one that stands now. */
export const withTrueWord: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const made = choices.get(RECIPE) ?? choices.get('primer');
  if (!made || !(local.verified || remote.verified)) return choices;
  const taken = [...choices].filter(([, { side }]) => side === 'remote').map(([field]) => field);
  const standing = { ...withFieldsOf(RECORD_FIELDS.load, local, remote, new Set(taken)), ...metIn(choices) };
  const [isLocal, isRemote] = [local, remote].map((load) => otherIn(load, standing).length === 0);
  if (isLocal && isRemote) return choices;
  const side = isLocal ? 'local' : isRemote ? 'remote' : made.side;
  const met = isLocal || isRemote ? {} : { met: { verified: false } };
  return new Map([...choices, ['verified', { side, isContested: false, ...met }]]);
};
