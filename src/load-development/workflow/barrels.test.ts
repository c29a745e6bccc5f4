/*
 * Follows a plan for 6.5 mm after its rifle has been given another caliber in the cabinet. Each
 * row first tries to repeat a run, which is refused while the cartridge differs or is in doubt,
 * and then looks up which published maximum still holds for a charge under either name.
 */
import { expect, test } from 'vitest';
import { knownCharge } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { publishedChargesIn } from './published-by-plans';

test.each<[caliber: string, isSame: boolean | null, refusal: string, isHeld: boolean]>([
  ['Unknown caliber', null, '', true],
  ['6.5 Ridge', null, 'Say at the top of this page whether that is the same cartridge.', true],
  ['6.5 Ridge', true, '', true],
  ['.308 Win', false, 'has a barrel for .308 Win by now. Begin a new plan in a workspace of that.', false],
])(
  'a plan for 6.5 mm, its rifle for %s by now (said to be the same: %s)',
  async (caliber, isSame, refusal, isHeld) => {
    const workbench = await (await phoneWithRun()).start();
    const { rifle, projectile } = workbench.place().profile!;
    const cartridgeAnswers =
      isSame === null ? [] : [{ names: [caliber, '6.5 mm'] as [string, string], isSame }];
    workbench.hear({ rifles: [{ id: rifle.id, name: 'Ridge rifle', caliber, cartridgeAnswers }] });
    expect(await workbench.do.repeatRun()).toBe(refusal === '');
    // An empty refusal is contained in any text, so only the rows with words check something here.
    expect(workbench.getState().problem).toContain(refusal);

    const typed = {
      rifleId: rifle.id,
      bullet: projectile.model,
      bulletWeightGrains: projectile.weightGrains,
    };
    const held = (cartridge: string) =>
      knownCharge(
        { ...typed, powder: 'N150', powderChargeGrains: 44, cartridge } as LoadProfile,
        publishedChargesIn(workbench.getState().snapshot),
      ).published?.mostGrains;
    // The plan’s own cartridge keeps its 42.5 gr in every row. Under the new name that limit holds
    // for this rifle even while the question is open, and is dropped only after a no.
    expect([held('6.5 mm'), held(caliber)]).toEqual([42.5, isHeld ? 42.5 : undefined]);
    // What is the same cartridge there is the same in any rifle.
    typed.rifleId = 'another';
    expect(held(caliber)).toBe(isSame ? 42.5 : undefined);
  },
);
