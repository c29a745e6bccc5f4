/*
 * Compares the stored barrel with the one about to be saved and hands `save` the document change
 * that goes with it. It goes on unasked unless velocities were told for the stored rifle, the
 * cartridge is still the same and the barrel is no other part. Otherwise a dialog decides, and
 * KEEP EDITING leaves `save` uncalled, so whatever depends on the save belongs in that callback.
 */
import type { DocumentChange } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Dialogs } from '../platform/dialogs';
import { nowIso } from '../shared/times';
import {
  type Barrelled,
  barrelOf,
  hasLengthOf,
  isNamedFirst,
  isOtherPart,
  isSameTwist,
  withFormerTwist,
  withUnnamedBarrel,
} from './barrel';
import { velocitiesTold } from './former-values';
import type { RifleProfile } from './record-types';
import { saidOfRifle } from './rifle-change';
import { isSameCartridge } from './same-cartridge';

/**
 * Before a rifle is saved whose barrel gets its first name, another length or another twist: that may be the one that was always on, or a new
 * one, with which nothing was measured yet. Only its owner knows.
 */
export function settleBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, components }: LocalData,
  rifle: Barrelled & Pick<RifleProfile, 'id' | 'caliber' | 'twistInches'>,
  save: (settled: DocumentChange) => void,
): void {
  const asItIs: DocumentChange = (document) => document;
  const stored = rifles.find(({ id }) => id === rifle.id);
  const have = stored && velocitiesTold(stored, loads);
  if (!have || !isSameCartridge(rifle.caliber, stored.caliber)) {
    save(asItIs);
    return;
  }
  const [before, now] = [barrelOf(stored), barrelOf(withUnnamedBarrel(stored, rifle))];
  const isFirstName = isNamedFirst(before, now);
  const isOtherLength = !hasLengthOf(before, now);
  // Judged last: beside a first name or another length, a changed twist is not asked about, and no
  // former twist is noted.
  const isOtherTwist = !isFirstName && !isOtherLength && !isSameTwist(stored.twistInches, rifle.twistInches);
  if (isOtherPart(before, now) || !(isFirstName || isOtherLength || isOtherTwist)) {
    save(asItIs);
    return;
  }
  const told = {
    ...(isFirstName && { isRebarrelled: true }),
    ...(isOtherTwist && { formerBarrels: withFormerTwist(stored, nowIso()) }),
  };
  const isNew = saidOfRifle(rifle.id, told);
  // Earlier wrong lengths are carried along. With 600 mm stored and 650 typed, a correction passes
  // 650 as `mm` and 600 first in `wrongMm`, before those already listed.
  const wrongMm = [before.barrelLengthMm, ...(before.wrongLengthsMm ?? [])];
  // Only a length leaves a correction behind; a first name or a twist that was always right is
  // saved without further change.
  const isCorrected = isOtherLength
    ? saidOfRifle(rifle.id, { correctedLength: { mm: now.barrelLengthMm, wrongMm } })
    : asItIs;
  const name =
    components.find(({ id }) => id === now.part)?.name ?? rifle.catalogReferences?.barrel?.canonicalName;
  const isOnlyNamed = !isOtherLength && !isOtherTwist;
  // For a mere first name this falls through to the twist text, which the message then doesn't
  // use.
  const changed = isOtherLength
    ? `length from ${before.barrelLengthMm} to ${now.barrelLengthMm} mm`
    : `twist from 1:${stored.twistInches} to 1:${rifle.twistInches}`;
  dialogs.show({
    title: isOtherLength ? 'Is this a new or shortened barrel?' : 'Is this a new barrel?',
    message: isOnlyNamed
      ? `“${name}” is the first barrel that you name here, and ${have}. If it is new on this rifle, measure again with it.`
      : `You changed its ${changed}, and ${have}. If the barrel was changed, measure again with it.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      // Pressed out of habit, the main button may cost a question, and no wrong clicks.
      { label: isOnlyNamed ? 'IT IS A NEW ONE' : 'IT WAS CHANGED', onPress: () => save(isNew) },
      {
        label: isOnlyNamed ? 'IT WAS ALWAYS ON' : 'ONLY THE RECORD WAS WRONG',
        onPress: () => save(isCorrected),
      },
    ],
  });
}
