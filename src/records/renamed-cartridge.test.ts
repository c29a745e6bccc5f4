/*
 * Changes a rifle’s caliber through settleLoads and checks which of its loads take the new name.
 * The helper plays the owner: it gathers the dialogs, presses the button with the given label and
 * applies the change that comes back to the same document. An empty list means that the rifle was
 * saved with no load renamed, null that nothing was saved.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import type { LoadProfile, RifleProfile } from './record-types';
import { settleLoads } from './renamed-cartridge';
import { isOneCartridge } from './same-cartridge';

/**
 * Lies ahead of the clock until then, so a load’s new time has to be later than its former one,
 * not merely the present.
 */
const TIME = '2031-01-01T00:00:00.000Z';

/**
 * Only the first two loads may ever be renamed: the third has another cartridge, the fourth
 * another rifle.
 */
const recordOf = (caliber: string): LocalData => ({
  ...createDefaultData(),
  rifles: [{ id: 'krag', caliber, updatedAt: TIME } as RifleProfile],
  loads: [
    ['first', 'krag', caliber],
    ['second', 'krag', caliber],
    ['of another barrel', 'krag', '.22 LR'],
    ['of another rifle', 'other', caliber],
  ].map(([id, rifleId, cartridge]) => ({ id, rifleId, cartridge, updatedAt: TIME }) as LoadProfile),
});

/** Which loads have the new name once the rifle is saved; null while the owner goes on editing. */
function renamed(from: string, to: string, answer?: string) {
  const document = recordOf(from);
  const asked: DialogRequest[] = [];
  let saved: LocalData | null = null;
  settleLoads(
    { show: (request) => asked.push(request) },
    document,
    { id: 'krag', caliber: to },
    (settled) => {
      saved = settled(document);
    },
  );
  expect(asked).toHaveLength(answer ? 1 : 0);
  if (answer) expect(asked[0]?.message).toContain(`2 loads for “${from}”`);
  // KEEP EDITING has no onPress, so save is never called and the result stays null.
  asked[0]?.buttons?.find(({ label }) => label === answer)?.onPress?.();
  const { loads, rifles } = (saved as LocalData | null) ?? {};
  if (rifles && answer) expect(isOneCartridge(rifles[0]!, from, to)).toBe(answer === 'SAME CARTRIDGE');
  // Loads that aren’t taken along stay the same objects in the same order, so comparing by
  // identity finds the renamed ones.
  const changed = loads?.filter((load, i) => load !== document.loads[i]);
  for (const load of changed ?? []) {
    expect(load.cartridge).toBe(to);
    // Otherwise another phone's copy would take the name back.
    expect(load.updatedAt > TIME).toBe(true);
  }
  return changed?.map(({ id }) => id) ?? null;
}

test.each<[from: string, to: string, answer: string | undefined, taken: string[] | null]>([
  ['8x58R Danish Krag', '8x58 R Danish Krag', undefined, ['first', 'second']],
  ['.308 Win', '7.62x51', undefined, ['first', 'second']],
  ['Unknown caliber', '8x58R', undefined, ['first', 'second']],
  ['8x58R', '8 × 58R', undefined, []],
  ['8x57 IS', '8x57 JS', 'SAME CARTRIDGE', ['first', 'second']],
  ['8x57 IS', '9.3x62', 'ANOTHER BARREL', []],
  ['8x57 IS', '9.3x62', 'KEEP EDITING', null],
])('a rifle for %s becomes one for %s (%s)', (from, to, answer, taken) => {
  expect(renamed(from, to, answer)).toEqual(taken);
});
