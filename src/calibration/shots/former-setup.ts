import { barrelOf, isOtherPart, isSameBarrel } from '../../records/barrel';
import { hasSameScope, mountedOn } from '../../records/mounted';
import type { ComponentRecord, RifleProfile } from '../../records/record-types';
import { clickText, markedClick } from '../../records/scope-click';
import { listed } from '../../shared/words';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';

type Fired = Pick<UsedSolutionShotEvent, 'snapshot' | 'actualInitialDial'>;

/** " with scope Longview and barrel Karoo 26": what isn't on the rifle any more that fired a shot; empty where all is. */
export function formerSetupText(
  { snapshot: { rifle } }: Fired,
  now: RifleProfile,
  components: readonly ComponentRecord[],
): string {
  const [before, barrel] = [barrelOf(rifle), barrelOf(now)];
  const name = isOtherPart(before, barrel) && components.find(({ id }) => id === before.part)?.name;
  const former = [
    rifle.scope && !hasSameScope(mountedOn(rifle), mountedOn(now)) ? `scope ${rifle.scope}` : [],
    isSameBarrel(before, barrel)
      ? []
      : name
        ? `barrel ${name}`
        : `a former ${before.barrelLengthMm} mm barrel`,
  ].flat();
  return former.length > 0 ? ` with ${listed(former)}` : '';
}

/** Clicks are told as they are dialled now, and whoever remembers others must know. */
export function formerClickText(
  { actualInitialDial: then }: Fired,
  now: Pick<RifleProfile, 'clickUnit' | 'clickValue'>,
): string {
  const [before, after] = [then, now].map((click) => clickText(click.clickUnit, markedClick(click)));
  return before && after && before !== after
    ? `Dialled in clicks of ${before}; told in those of now, ${after}`
    : '';
}
