import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { dayText, nowIso } from '../../shared/times';
import type { RifleProfile } from '../record-types';
import { velocitiesTold } from '../rounds/former-values';
import {
  type Barrel,
  type Barrelled,
  barrelOf,
  type Chambered,
  type CorrectedLength,
  type FormerBarrel,
  firesTheSame,
  hasLengthOf,
  isNamedFirst,
  isOtherPart,
  isSameLength,
  isSameTwist,
  mayBeUnnamedAgain,
  NO_NAME,
  wasOnBefore,
  withFormer,
  withUnnamedBarrel,
} from './barrel';
import { isOtherMount, isOtherScope } from './mounted';
import { saidOfRifle } from './rifle-change';

type Typed = Chambered & Pick<RifleProfile, 'id' | 'twistInches'>;
type Save = (settled: DocumentChange) => void;

const asItIs: DocumentChange = (document) => document;

/** Before a rifle is saved: which barrel it has decides for which of its velocities that was measured. Only its owner knows. */
export function settleBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, components }: LocalData,
  rifle: Typed,
  save: Save,
): void {
  const stored = rifles.find(({ id }) => id === rifle.id);
  const have = velocitiesTold(rifle, loads);
  if (!stored || !have || !firesTheSame(stored, rifle)) {
    save(asItIs);
    return;
  }
  const settleSame = () => settleSameBarrel(dialogs, { stored, rifle, have, components }, save);
  if (!mayBeUnnamedAgain(stored, rifle)) {
    settleSame();
    return;
  }
  const name = barrelName(stored, components);
  dialogs.show({
    title: 'Which barrel is on now?',
    message: `You took “${name}” out of this record, and ${have}. If the former barrel is back on, what was measured with it counts again.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      {
        label: 'THE FORMER ONE',
        onPress: () => save(saidOfRifle(rifle.id, { unnamedBarrel: NO_NAME })),
      },
      { label: 'STILL THE SAME', onPress: settleSame },
    ],
  });
}

const barrelName = (rifle: Barrelled, components: LocalData['components']): string =>
  components.find(({ id }) => id === barrelOf(rifle).part)?.name ??
  rifle.catalogReferences?.barrel?.canonicalName ??
  'the barrel';

interface OneBarrel extends Pick<LocalData, 'components'> {
  stored: RifleProfile;
  rifle: Typed;
  /** How many loads have a velocity. */
  have: string;
}

/** One that gets its first name, another length or another twist may be the one that was always on, or a new one. */
function settleSameBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { stored, rifle, have, components }: OneBarrel,
  save: Save,
): void {
  const [before, now] = [barrelOf(stored), barrelOf(withUnnamedBarrel(stored, rifle))];
  const isFirstName = isNamedFirst(before, now);
  const isOtherLength = !hasLengthOf(before, now);
  const isOtherTwist = !isFirstName && !isOtherLength && !isSameTwist(stored.twistInches, rifle.twistInches);
  if (isOtherPart(before, now) || !(isFirstName || isOtherLength || isOtherTwist)) {
    save(asItIs);
    return;
  }
  const told = {
    ...(isFirstName && { isRebarrelled: true }),
    ...(isOtherTwist && { formerBarrels: withFormer(stored, nowIso()) }),
  };
  const isNew = saidOfRifle(rifle.id, told);
  if (isFirstName && wasOnBefore(now, stored)) {
    save(isNew);
    return;
  }
  const isCorrected = isOtherLength
    ? saidOfRifle(rifle.id, { correctedLength: correctedFrom(now.barrelLengthMm, before) })
    : asItIs;
  const isOnlyNamed = !isOtherLength && !isOtherTwist;
  const since = isOnlyNamed && stored.formerBarrels?.at(-1)?.until;
  const name = `“${barrelName(rifle, components)}”`;
  const changed = isOtherLength
    ? `length from ${before.barrelLengthMm} to ${now.barrelLengthMm} mm`
    : `twist from 1:${stored.twistInches} to 1:${rifle.twistInches}`;
  dialogs.show({
    title: isOtherLength ? 'Is this a new or shortened barrel?' : 'Is this a new barrel?',
    message: since
      ? `This rifle got another barrel on ${dayText(since)}. If ${name} is that one, what was measured with it still counts.`
      : isOnlyNamed
        ? `${name} is the first barrel that you name here, and ${have}. If it is new on this rifle, measure again with it.`
        : `You changed its ${changed}, and ${have}. If the barrel was changed, measure again with it.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      // Pressed out of habit, the main button may cost a question, and no wrong clicks.
      {
        label: since ? 'IT IS A NEWER ONE' : isOnlyNamed ? 'IT IS A NEW ONE' : 'IT WAS CHANGED',
        onPress: () => save(isNew),
      },
      {
        label: since ? 'IT IS THAT ONE' : isOnlyNamed ? 'IT WAS ALWAYS ON' : 'ONLY THE RECORD WAS WRONG',
        onPress: () => {
          const former = isOtherLength && formerOfLength(stored, rifle);
          if (former) settleFormer(dialogs, { stored, rifle, former, isCorrected }, save);
          else save(isCorrected);
        },
      },
    ],
  });
}

/** A barrel of this length, with all that its record said before; the first one last. */
const correctedFrom = (mm: number, ...written: Barrel[]): CorrectedLength => ({
  mm,
  wrongMm: written.flatMap(({ barrelLengthMm, wrongLengthsMm = [] }) => [barrelLengthMm, ...wrongLengthsMm]),
});

/** The last barrel that a rifle is said to have had, where only a length told it from the next one, and this is that length. */
function formerOfLength(
  stored: RifleProfile,
  { barrelLengthMm, twistInches }: Typed,
): FormerBarrel | undefined {
  const former = stored.formerBarrels?.at(-1);
  return former &&
    !isOtherPart(former, barrelOf(stored)) &&
    isSameLength(former.barrelLengthMm, barrelLengthMm) &&
    isSameTwist(former.twistInches, twistInches)
    ? former
    : undefined;
}

interface BackToFormer extends Pick<OneBarrel, 'stored' | 'rifle'> {
  former: FormerBarrel;
  isCorrected: DocumentChange;
}

/** The length in between may have been the slip, and then nothing was ever changed. */
function settleFormer(
  dialogs: Pick<Dialogs, 'show'>,
  { stored, rifle, former, isCorrected }: BackToFormer,
  save: Save,
): void {
  const { formerBarrels = [], formerMounted = [] } = stored;
  const mounted = formerMounted.at(-1);
  const isAllOn =
    mounted?.until === former.until && !isOtherScope(mounted, stored) && !isOtherMount(mounted, stored);
  const wasNeverOff = saidOfRifle(rifle.id, {
    correctedLength: correctedFrom(rifle.barrelLengthMm ?? 0, barrelOf(stored), former),
    formerBarrels: formerBarrels.slice(0, -1),
    ...(isAllOn && { formerMounted: formerMounted.slice(0, -1), remountedAt: mounted.remountedAt }),
  });
  dialogs.show({
    title: 'Was the barrel ever changed?',
    message: `Until ${dayText(former.until)}, this record said ${former.barrelLengthMm} mm, too. If it is still that barrel, what was measured with it until then counts again.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'IT IS ANOTHER ONE', onPress: () => save(isCorrected) },
      {
        label: 'IT WAS NEVER CHANGED',
        onPress: () => save(wasNeverOff),
      },
    ],
  });
}
