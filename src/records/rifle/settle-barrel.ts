/*
 * Decides, before a changed rifle is saved, whether its record now tells of the same barrel, a new
 * one or a former one that is back. It compares the stored rifle with the typed one, asks the
 * owner only where that comparison leaves it open, and hands the outcome to save as a change to
 * the document. Where there is nothing to ask, save is called at once; otherwise the chosen answer
 * calls it or passes it on to the next question.
 */
import { askWhich } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { dayText, nowIso } from '../../shared/times';
import { rifleLengthText } from '../../shared/units';
import type { RifleProfile } from '../record-types';
import { velocitiesTold } from '../rounds/former-values';
import {
  type Barrel,
  type Barrelled,
  barrelOf,
  enteredTime,
  firesTheSame,
  hasLengthOf,
  isNamedFirst,
  isOtherPart,
  isSameBarrel,
  isSameTwist,
  mayBeUnnamedAgain,
  NO_NAME,
  wasOnBefore,
  withFormer,
  withUnnamedBarrel,
} from './barrel';
import { saidOfRifle } from './rifle-change';
import { type Save, settleBarrelBack, settleWrongBarrel, type Typed } from './wrong-barrel';

/**
 * For answers that add nothing: save still has to be called, or the rifle would stay unsaved.
 */
const asItIs: DocumentChange = (document) => document;

/** Before a rifle is saved: which barrel it has decides for which of its velocities that was measured. Only its owner knows. */
export function settleBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, components, settings, calibration }: LocalData,
  rifle: Typed,
  save: Save,
): void {
  const stored = rifles.find(({ id }) => id === rifle.id);
  const have = velocitiesTold(rifle, loads);
  // A rifle that is not stored yet, has no velocities to tell of, or no longer fires the same
  // needs no question about its barrel here.
  if (!stored || !have || !firesTheSame(stored, rifle)) {
    save(asItIs);
    return;
  }
  const former = stored.formerBarrels?.at(-1);
  // The times are compared as text, which puts them in order only while both are written in the
  // same sortable form.
  const isShotSince = calibration.shotEvents.some(
    ({ snapshot, usedAt }) => snapshot.rifle.id === rifle.id && usedAt > (former?.until ?? ''),
  );
  const now = barrelOf(withUnnamedBarrel(stored, rifle));
  // Only the barrel that came off last, with the twist it had then, can be one whose removal is
  // taken back, and only if nothing was shot with the rifle since. Otherwise its return is saved
  // directly. The order matters at the end: isBack works on the document that settled has already
  // changed.
  const settleBack = (back: Barrel, isBack: DocumentChange) => {
    const isLast =
      !!former && isSameBarrel(former, back) && isSameTwist(former.twistInches, rifle.twistInches);
    if (!isLast || isShotSince) save(isBack);
    else
      settleBarrelBack(dialogs, stored, former, (settled) => save((document) => isBack(settled(document))));
  };
  // Another part is another barrel for certain, so what remains open is only whether it is the
  // last one come back.
  if (isOtherPart(barrelOf(stored), now)) {
    settleBack(now, asItIs);
    return;
  }
  const settleSame = () => settleSameBarrel(dialogs, { stored, rifle, have, components, settings }, save);
  if (!mayBeUnnamedAgain(stored, rifle)) {
    settleSame();
    return;
  }
  // The name is taken from the stored rifle, since the typed one no longer has it.
  const name = barrelName(stored, components);
  const question = {
    title: 'Which barrel is on now?',
    message: `You took “${name}” out of this record, and ${have}. If the former barrel is back on, what was measured with it counts again.`,
  };
  askWhich(dialogs, question, {
    'THE FORMER ONE': () =>
      settleBack({ ...now, ...NO_NAME }, saidOfRifle(rifle.id, { unnamedBarrel: NO_NAME })),
    'STILL THE SAME': settleSame,
  });
}

const barrelName = (rifle: Barrelled, components: LocalData['components']): string =>
  components.find(({ id }) => id === barrelOf(rifle).part)?.name ??
  rifle.catalogReferences?.barrel?.canonicalName ??
  'the barrel';

interface OneBarrel extends Pick<LocalData, 'components' | 'settings'> {
  stored: RifleProfile;
  rifle: Typed;
  /** How many loads have a velocity. */
  have: string;
}

/** One that gets its first name, another length or another twist may be the one that was always on, or a new one. */
function settleSameBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { stored, rifle, have, components, settings }: OneBarrel,
  save: Save,
): void {
  const [before, now] = [barrelOf(stored), barrelOf(withUnnamedBarrel(stored, rifle))];
  const isFirstName = isNamedFirst(before, now);
  const isOtherLength = !hasLengthOf(before, now);
  // A twist is asked about only where neither a first name nor another length is, so a barrel that
  // differs in both length and twist gets the question on length.
  const isOtherTwist = !isFirstName && !isOtherLength && !isSameTwist(stored.twistInches, rifle.twistInches);
  if (!(isFirstName || isOtherLength || isOtherTwist)) {
    save(asItIs);
    return;
  }
  // The undefined has to be written out: saidOfRifle spreads these members over the rifle, and one
  // left out would keep its stored value.
  const told = {
    // What was corrected of the barrel that is off says nothing of the next one, nor of that after it.
    correctedLength: undefined,
    ...(isFirstName && { isRebarrelled: true }),
    ...(isOtherTwist && { formerBarrels: withFormer(stored, nowIso()) }),
  };
  const isNew = saidOfRifle(rifle.id, told);
  if (isFirstName && wasOnBefore(now, stored)) {
    save(isNew);
    return;
  }
  // After the return above, neither length nor twist being different means that a first name is
  // all that is new. A first name together with another length is asked about as a length.
  const isOnlyNamed = !isOtherLength && !isOtherTwist;
  const last = isOnlyNamed && stored.formerBarrels?.at(-1);
  const name = `“${barrelName(rifle, components)}”`;
  const lengths = [before, now].map(({ barrelLengthMm }) => barrelLengthMm);
  const changed = isOtherLength
    ? `length from ${rifleLengthText(lengths, settings)}`
    : `twist from 1:${stored.twistInches} to 1:${rifle.twistInches}`;
  const question = {
    title: isOtherLength ? 'Is this a new or shortened barrel?' : 'Is this a new barrel?',
    message: last
      ? `This rifle got another barrel on ${dayText(enteredTime(last))}. If ${name} is that one, what was measured with it still counts.`
      : isOnlyNamed
        ? `${name} is the first barrel that you name here, and ${have}. If it is new on this rifle, measure again with it.`
        : `You changed its ${changed}, and ${have}. If the barrel was changed, measure again with it.`,
  };
  // In each pair the first label means a new barrel and the second the same one. They become keys
  // of one object below, so the two must differ.
  const [newOne, sameOne] = last
    ? ['IT IS A NEWER ONE', 'IT IS THAT ONE']
    : isOnlyNamed
      ? ['IT IS A NEW ONE', 'IT WAS ALWAYS ON']
      : ['IT WAS CHANGED', 'ONLY THE RECORD WAS WRONG'];
  askWhich(dialogs, question, {
    [newOne]: () => save(isNew),
    // A name alone corrects nothing measured, but a length or twist that was wrong in the record
    // is left to settleWrongBarrel, which gets save as well.
    [sameOne]: () => (isOnlyNamed ? save(asItIs) : settleWrongBarrel(dialogs, stored, rifle, save)),
  });
}
