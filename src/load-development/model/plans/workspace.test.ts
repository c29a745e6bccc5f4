/*
 * Checks what a workspace makes of its rifle and projectile entries: the name and ids derived from
 * them, the entries it refuses, and the numbers it tidies or turns into null.
 */
import { expect, test } from 'vitest';
import { createWorkspace, projectile, rifle } from '../testing/plan-fixture';
import { createRifleProjectileProfile, validateProjectile, validateRifle } from './workspace';

const create = (members: Partial<Parameters<typeof createRifleProjectileProfile>[0]>) =>
  createRifleProjectileProfile({ accountId: 'account-1', rifle, projectile, ...members });

test('a workspace is named after its rifle and projectile, and the same on every phone', () => {
  const workspace = createWorkspace();
  expect(workspace.name).toBe('Ridge rifle / Fielding Match 140 gr');
  // The model now begins with its maker, which mustn't appear twice in the name.
  const byMaker = { ...projectile, model: `${projectile.manufacturer} ${projectile.model}` };
  expect(create({ projectile: byMaker }).name).toBe(workspace.name);
  // The padded rifle ID still matches the rifle because it is trimmed before they are compared.
  // The ids come from account, rifle and projectile key, so a name of one's own leaves them alone.
  const again = create({ projectile: { ...projectile, rifleId: ' rifle-1 ' }, name: 'Mine' });
  expect(again).toMatchObject({ name: 'Mine', id: workspace.id, workspaceId: workspace.workspaceId });
  const another = create({ projectile: { ...projectile, key: 'fielding-130' } });
  expect(another.id).not.toBe(workspace.id);
});

// The weight "140" fails as text, since `Number.isFinite` converts nothing. A calibre may be null
// but not blank, and 241 and 10,001 characters are one too many.
test.each([
  [{ projectile: { ...projectile, rifleId: 'rifle-2' } }, /cannot be attached to another rifle/],
  [{ projectile: { ...projectile, weightGrains: '140' as never } }, /positive number of grains/],
  [{ projectile: { ...projectile, weightGrains: 0 } }, /positive number of grains/],
  [{ rifle: { ...rifle, calibre: '   ' } }, 'Calibre is required.'],
  [{ rifle: { ...rifle, name: 'x'.repeat(241) } }, 'Rifle name must be 240 characters or fewer.'],
  [{ accountId: 'a\0' }, 'Account ID cannot contain null characters.'],
  [{ notes: 'x'.repeat(10_001) }, 'Text must be 10000 characters or fewer.'],
])('refuses %j', (members, message) => {
  expect(() => create(members)).toThrow(message);
});

// A diameter that can't be read becomes null, whereas a bad weight throws.
test.each([
  ['0,264', 0.264],
  [0.264, 0.264],
  ['', null],
  ['unknown', null],
  [Number.NaN, null],
])('reads the diameter %j as %s', (diameterInches, inches) => {
  expect(validateProjectile({ ...projectile, diameterInches }).diameterInches).toBe(inches);
});

test('counts whole rounds through the barrel', () => {
  const roundsOf = (barrelRoundCount: number | null) =>
    validateRifle({ ...rifle, barrelRoundCount }).barrelRoundCount;
  // 120.9 is cut to 120 and -3 raised to 0, while an unknown count stays null rather than passing
  // for a new barrel.
  expect([120.9, -3, null, Number.NaN].map(roundsOf)).toEqual([120, 0, null, null]);
});
