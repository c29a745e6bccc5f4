/*
 * Moves a workspace between two accounts that share one database, and checks what each account
 * sees afterwards. The first test goes there and back, the second moves into an account that
 * already has the same workspace, and the third asks which accounts still have something unsent.
 */
import { expect, test } from 'vitest';
import { validateDevelopmentArchiveSnapshot } from '../../archive/archive-check';
import { assertAcceptedLoadIntegrity } from '../../model/accepted-load/accepted-load';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { createLoadDevelopmentRepository } from '../repository';
import { ACCOUNT } from '../testing/account';
import { emptyDatabase } from '../testing/open-store';
import { wholeWorkspace } from '../testing/whole-workspace';

const OWN = 'account-2';

test('another account of the owner goes on with all that was developed in the former one, and back', async () => {
  const database = emptyDatabase();
  // Each repository sees one account of the same database, so opening both shows what moved and
  // what stayed.
  const openAs = (accountId: string) => createLoadDevelopmentRepository(database, accountId);
  const whole = wholeWorkspace();
  await (await openAs(ACCOUNT)).restoreCanonicalOwnerSnapshotAtomic(whole);

  const own = await openAs(OWN);
  expect(await own.holdsAccount(ACCOUNT)).toBe(true);
  await own.takeOverAccount(ACCOUNT);
  expect(await own.holdsAccount(ACCOUNT)).toBe(false);
  const records = await own.loadSnapshot();
  const [profile] = records.profiles;
  // Throws if any record still names the former account or workspace, or if a reference broke when
  // ids were rewritten.
  validateDevelopmentArchiveSnapshot(records, OWN, profile!.id);
  // Renaming changes sealed content, so the seals must have been computed again.
  records.acceptedLoads.forEach(assertAcceptedLoadIntegrity);
  const { rifle, projectile } = whole.profiles[0]!;
  // The id follows from account, rifle and projectile, so the move must arrive at the same one as
  // a new profile does.
  expect(profile!.id).toBe(createRifleProjectileProfile({ accountId: OWN, rifle, projectile }).id);
  expect((await (await openAs(ACCOUNT)).loadSnapshot()).plans).toEqual([]);

  const back = await openAs(ACCOUNT);
  await back.takeOverAccount(OWN);
  // A profile made by the move starts without the scope that the server gave it; all else must
  // return unchanged.
  const profiles = whole.profiles.map((known) => ({ ...known, canonicalScope: null }));
  expect(await back.loadSnapshot()).toEqual({ ...whole, profiles });
});

test('a workspace of the same rifle and projectile takes the records in', async () => {
  const database = emptyDatabase();
  const whole = wholeWorkspace();
  const former = await createLoadDevelopmentRepository(database, ACCOUNT);
  await former.restoreCanonicalOwnerSnapshotAtomic(whole);
  const own = await createLoadDevelopmentRepository(database, OWN);
  const { rifle, projectile } = whole.profiles[0]!;
  const profile = createRifleProjectileProfile({ accountId: OWN, rifle, projectile, name: 'Begun anew' });
  // Saved before the move, so that the move finds this profile and makes no second one.
  await own.saveProfile(profile);
  await own.takeOverAccount(ACCOUNT);
  const records = await own.loadSnapshot();
  // The differing name shows that the existing profile is kept as it was.
  expect(records.profiles).toEqual([profile]);
  expect(records.plans).toMatchObject([{ rifleProjectileProfileId: profile.id }]);
});

test('the phone knows whose records their server hasn’t heard of', async () => {
  const database = emptyDatabase();
  const { rifle, projectile } = wholeWorkspace().profiles[0]!;
  const theirs = await createLoadDevelopmentRepository(database, ACCOUNT);
  await theirs.saveProfile(createRifleProjectileProfile({ accountId: ACCOUNT, rifle, projectile }));
  const own = await createLoadDevelopmentRepository(database, OWN);
  // One listed account with unsent records is enough. The account "third" has none, so alone it
  // gives false.
  expect([await own.holdsUnsent(['third', ACCOUNT]), await own.holdsUnsent(['third'])]).toEqual([
    true,
    false,
  ]);
});
