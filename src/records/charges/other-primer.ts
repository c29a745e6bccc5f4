import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { isSurelyCalled } from '../parts/surely-called';
import type { LoadProfile } from '../record-types';
import { withoutLot } from './names/words-of-name';

// A hotter primer raises the pressure: charges, and the maximum of a book, hold for the primer that they were found with.

const isMagnum = (primer: string): boolean => /(?<!\p{L})mag(?:num)?(?!\p{L})/iu.test(primer);

/** A number alone, such as "Fielding 5", may be a magnum one, too. */
export const mayBeHotter = (now: string, before: string): boolean =>
  now.trim() !== '' &&
  before.trim() !== '' &&
  !isMagnum(before) &&
  (isMagnum(now) || !isSurelyCalled('primer', withoutLot(before), withoutLot(now)));

export const hotterPrimerText = (now: string, before: string): string =>
  `“${now.trim()}” may be hotter than “${before.trim()}”, and raise the pressure. A book’s maximum holds for the primer that the book names.`;

/** Asks once whether a load's charge is right with another primer. */
export const otherPrimerDoubt = (
  primer: string,
  { powderChargeGrains: grains }: Pick<LoadProfile, 'powderChargeGrains'>,
  former: Pick<LoadProfile, 'primer' | 'powderChargeGrains'> | undefined,
): Doubt | undefined =>
  former && grains > 0 && former.powderChargeGrains > 0 && mayBeHotter(primer, former.primer)
    ? {
        message: `${hotterPrimerText(primer, former.primer)} Is ${weighed(grains)} right with it?`,
        kept: 'YES, THE CHARGE IS RIGHT',
        isFault: true,
      }
    : undefined;
