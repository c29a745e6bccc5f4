/*
 * Enters shots of an earlier day after the fact: two days pass, the scope is zeroed, and then one
 * distance after another is entered with a time on the day between. Where the app asks about the
 * zero, the answer is stored before the shot that it concerns.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { timeOfEarlierShot } from '../../../calibration/ledger/ledger-time';
import { withWordBefore } from '../../../calibration/shots/zero/word-on-zero';
import { askZeroedBefore } from '../../../calibration/shots/zero/zeroed-before';
import type { DialogRequest } from '../../../platform/dialogs';
import { localDateOnly } from '../../../shared/times';
import type { Phones } from './phones';
import type { Shooter } from './shooter';

const DAY_MS = 24 * 3_600_000;

const dialogs = {
  // Throws if the dialog doesn't offer this button, so another question can't pass unnoticed.
  show: ({ buttons = [] }: DialogRequest) =>
    buttons.find(({ label }) => label === 'ZEROED BEFORE')!.onPress?.(),
};

/** Somebody who says only days later that they zeroed the scope, and then enters what they have shot since. */
export const createNotebook =
  (world: World, { document, change }: Phones, shooter: Shooter, tell: (what: string) => void) =>
  async (loadId: string, distancesM: readonly number[]): Promise<void> => {
    // Fixed before time passes: begun on the 10th, the shots are dated the 11th and entered on the
    // 12th.
    const day = localDateOnly(new Date(world.nowMs() + DAY_MS));
    await world.pass(2 * DAY_MS);
    shooter.zeroAt(loadId, 100);
    tell(`enters what was shot on ${day}`);
    for (const distanceM of distancesM) {
      const { rifle } = shooter.open(loadId, distanceM);
      // Found anew for each distance, as the ledger has changed with the shot before. The
      // question, the word and the shot share this one time.
      const usedAt = timeOfEarlierShot(document().calibration, day);
      askZeroedBefore(dialogs, document(), { rifle, usedAt }, (word) => {
        if (word) change((now) => withWordBefore(now, word, usedAt));
      });
      shooter.shoot(loadId, distanceM, true, usedAt);
    }
  };
