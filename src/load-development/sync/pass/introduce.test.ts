/*
 * Runs `introduceWorkspaces` twice over the same two workspaces and the same `known`, first with a
 * calibre that is one character too long, then with one that fits. The first call has to leave a
 * problem and no stored calibre, the second to clear the problem and store the text.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../../local-server/testing';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { projectile, rifle } from '../../model/testing/plan-fixture';
import { NAME_LENGTH } from '../../model/values/field-rules';
import { syncedPhone } from '../testing/synced-phone';
import { introduceWorkspaces } from './introduce';

test('a calibre that comes after the workspace was opened is checked as it is there', async () => {
  const { repository, api, ownerUserId: accountId } = await syncedPhone(await startServerWithOwner());
  // `late` stands first and has no calibre, so it would show if its refusal held up `other`.
  const [late, other] = ['rifle-2', rifle.id].map((id) =>
    createRifleProjectileProfile({
      accountId,
      rifle: { ...rifle, id, calibre: id === rifle.id ? rifle.calibre : null },
      projectile: { ...projectile, rifleId: id },
    }),
  );
  await repository.saveProfile(late!);
  await repository.saveProfile(other!);
  const known = { scopes: new Map(), problems: new Map<string, string>() };
  const introduce = (calibre: string) =>
    introduceWorkspaces({ api, repository, chamberingOf: () => calibre }, [late!, other!], known);
  const calibre = 'c'.repeat(NAME_LENGTH);
  const stored = async () =>
    (await repository.loadSnapshot()).profiles.find(({ id }) => id === late!.id)!.rifle.calibre;

  await introduce(`${calibre}c`);
  expect([...known.problems]).toEqual([[late!.id, 'Calibre must be 240 characters or fewer.']]);
  expect([[...known.scopes.keys()], await stored()]).toEqual([[other!.id], null]);

  // 242 characters with the spaces, 240 once trimmed: the limit applies to the trimmed text.
  await introduce(` ${calibre} `);
  expect([[...known.problems], known.scopes.size, await stored()]).toEqual([[], 2, calibre]);
});
