import { askWhich } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import { dayText } from '../../shared/times';
import type { RifleProfile } from '../record-types';
import {
  type Barrel,
  barrelOf,
  type Chambered,
  type CorrectedLength,
  enteredTime,
  type FormerBarrel,
  isOtherPart,
  isSameLength,
  isSameTwist,
} from './barrel';
import { isOtherMount, isOtherScope, neverChanged } from './mounted';
import { saidOfRifle } from './rifle-change';

/** A rifle as it is typed. */
export type Typed = Chambered & Pick<RifleProfile, 'id' | 'twistInches'>;
export type Save = (settled: DocumentChange) => void;

/**
 * Before a rifle is saved whose owner says that only its record was wrong of the barrel. Where that of the barrel before said the same as now,
 * the one in between may have been the slip, and then nothing was ever changed.
 */
export function settleWrongBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  stored: RifleProfile,
  rifle: Typed,
  save: Save,
): void {
  const { barrelLengthMm = 0 } = rifle;
  const isCorrected = saidOfRifle(rifle.id, {
    correctedLength: correctedFrom(barrelLengthMm, barrelOf(stored)),
  });
  const former = formerOfRecord(stored, rifle);
  if (!former) {
    save(isCorrected);
    return;
  }
  const wasNeverOff = saidOfRifle(rifle.id, {
    correctedLength: correctedFrom(barrelLengthMm, barrelOf(stored), former),
    ...withoutLast(stored, former),
  });
  const question = {
    title: 'Was the barrel ever changed?',
    message: `Until ${dayText(enteredTime(former))}, this record said the same. If it is still that barrel, what was measured with it until then counts again.`,
  };
  askWhich(dialogs, question, {
    'IT IS ANOTHER ONE': () => save(isCorrected),
    'IT WAS NEVER CHANGED': () => save(wasNeverOff),
  });
}

/** Before a rifle is saved that has its former barrel again: where nothing was shot in between, the other one may have been chosen by mistake. */
export function settleBarrelBack(
  dialogs: Pick<Dialogs, 'show'>,
  stored: RifleProfile,
  former: FormerBarrel,
  save: Save,
): void {
  const question = {
    title: 'Was this barrel ever off?',
    message: `Until ${dayText(enteredTime(former))}, this rifle had the same barrel by its record. If the other one was only chosen by mistake, the zero of before and all that was shot from it still count.`,
  };
  askWhich(dialogs, question, {
    'IT WAS OFF': () => save((document) => document),
    'IT WAS NEVER OFF': () => save(saidOfRifle(stored.id, withoutLast(stored, former))),
  });
}

/** A rifle’s record as if its last change of barrel had never been written down. */
export function withoutLast(stored: RifleProfile, { until }: FormerBarrel): Partial<RifleProfile> {
  const mounted = stored.formerMounted?.at(-1);
  const isAllOn =
    mounted?.until === until && !isOtherScope(mounted, stored) && !isOtherMount(mounted, stored);
  return { formerBarrels: stored.formerBarrels?.slice(0, -1), ...(isAllOn && neverChanged(stored)) };
}

/** A barrel of this length, with all that its record said before. The first one stands last, also where it was right: that tells it from former barrels. */
const correctedFrom = (mm: number, ...written: Barrel[]): CorrectedLength => ({
  mm,
  wrongMm: written
    .flatMap(({ barrelLengthMm, wrongLengthsMm = [] }) => [barrelLengthMm, ...wrongLengthsMm])
    .filter((wrongMm, i, all) => i === all.length - 1 || !isSameLength(wrongMm, mm)),
});

/** The last barrel that a rifle is said to have had, where only length or twist told it from the next one, and these are typed now. */
function formerOfRecord(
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
