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
  const { formerBarrels = [] } = stored;
  const mounted = stored.formerMounted?.at(-1);
  const isAllOn =
    mounted?.until === former.until && !isOtherScope(mounted, stored) && !isOtherMount(mounted, stored);
  const wasNeverOff = saidOfRifle(rifle.id, {
    correctedLength: correctedFrom(barrelLengthMm, barrelOf(stored), former),
    formerBarrels: formerBarrels.slice(0, -1),
    ...(isAllOn && neverChanged(stored)),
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
