import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { mayBeSameCartridge } from '../../records/cartridges/case-capacities';
import { isOnePowder } from '../../records/charges/names/one-by-answer';
import { lotIn, withoutLot } from '../../records/charges/names/words-of-name';
import { bulletsOfCartridge, mayBeOfSize } from '../../records/parts/bullet-sizes';
import { asCalledNow } from '../../records/parts/part-names';
import { isSurelyCalled } from '../../records/parts/surely-called';
import type { LoadProfile } from '../../records/record-types';
import { otherPartsOrLots } from '../../records/rounds/rounds-as-loaded';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { bareName } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import { bulletText, type LoadedWith, partsInRounds, partsOf } from '../batch/loaded-with';
import { movedBulletQuestion, movedCartridgeQuestion, movedPowderQuestion } from '../book/import-question';
import { tooMuchNotice } from './batch-notices';
import { heldIn } from './held-powder';

// A batch was begun under the wrong load. What was said of its rounds alone goes along; whose powder and bullet are in them, only its owner knows.

/** The batch as it is stored, and as it is typed. */
interface Moved {
  row: ReloadBatchRow | undefined;
  typed: ReloadBatchRow | undefined;
  /** What is in the rounds of one that isn't stored yet, as far as anybody has said something of them. */
  begunWith: LoadedWith | undefined;
}

/** Whether both have the same part, and only the rounds tell its lot: that is still in them, and looked for once it is recalled. */
function tellsLot(said: LoadedWith, load: LoadProfile, part: 'primer' | 'brass' | 'bullet'): boolean {
  const [own, ofLoad] = [said, load].map((made) => textOf(made[part])) as [string, string];
  if (part === 'bullet' && said.bulletWeightGrains !== load.bulletWeightGrains) return false;
  return (
    lotIn(own) !== '' &&
    lotIn(ofLoad) === '' &&
    isSurelyCalled(part, withoutLot(own), ofLoad, load.bulletWeightGrains)
  );
}

/** What its rounds were said to have in place of their load's, and keep under the next one. */
function ownParts(row: ReloadBatchRow, before: LoadProfile | undefined, load: LoadProfile): LoadedWith {
  const said = partsOf(before ? asCalledNow(row, before) : row);
  const isOwn = (part: 'primer' | 'brass') =>
    said[part] && (bareName(said[part]) !== bareName(textOf(before?.[part])) || tellsLot(said, load, part));
  // One that only came from the wrong load was never said of the rounds.
  const isOwnBullet =
    tellsLot(said, load, 'bullet') ||
    [before, row.loadSaid].every((other) => !other || otherPartsOrLots(said, other).includes('bullet'));
  return {
    ...(isOwn('primer') && { primer: said.primer }),
    ...(isOwn('brass') && { brass: said.brass }),
    ...(isOwnBullet && { bullet: said.bullet, bulletWeightGrains: said.bulletWeightGrains }),
  };
}

/** Hands `move` what goes along to the other load, once its owner has said what they alone know. */
export function settleMove(
  load: LoadProfile,
  { row, typed, begunWith }: Moved,
  { document, dialogs }: { document: LocalData; dialogs: Dialogs },
  move: (rounds: LoadedWith) => void,
): void {
  const before = document.loads.find(({ id }) => id === row?.loadId);
  const own = row ? ownParts(row, before, load) : {};
  // A charge belongs to its powder, also where that was only the load's: with another one, it would be held to the wrong maximum.
  const charged = row ? partsInRounds(partsOf(before ? asCalledNow(row, before) : row), before) : begunWith;
  const { powder = '', bullet, bulletWeightGrains } = charged ?? {};

  const settleBullet = (rounds: LoadedWith) => {
    const asCharged = { ...rounds, bullet, bulletWeightGrains };
    const isTooMuch = (batch: ReloadBatchRow, held: LoadedWith) =>
      tooMuchNotice({ ...batch, ...partsOf(load), ...held, loadId: load.id }, document) !== '';
    // Nobody's warning ends because the other load has a lighter bullet.
    const isReleased = [row, typed].some(
      (batch) => batch && isTooMuch(batch, asCharged) && !isTooMuch(batch, rounds),
    );
    // One that doesn't go into its barrel came from the wrong load.
    const mayFit = mayBeOfSize(
      bulletsOfCartridge(textOf(charged?.cartridge)),
      bulletsOfCartridge(load.cartridge),
    );
    if (!bullet || !mayFit || !isReleased) {
      move(rounds);
      return;
    }
    const bullets = { said: bulletText(asCharged), ofLoad: bulletText(load) };
    dialogs.show(
      movedBulletQuestion(bullets, load, document, (isAsSaid) => move(isAsSaid ? asCharged : rounds)),
    );
  };

  function settlePowder() {
    if (!powder || isOnePowder(powder, load.powder, document)) {
      settleBullet(own);
      return;
    }
    const { grains } = heldIn((typed ?? row)!);
    const said = grains > 0 ? `${weighed(grains)} ${powder}` : powder;
    dialogs.show(
      movedPowderQuestion({ said, powder }, load, document, (kept) =>
        settleBullet(kept ? { ...own, powder: kept } : own),
      ),
    );
  }

  // Nobody has said anything of rounds yet that aren't saved.
  const cartridge = (row && charged?.cartridge) || load.cartridge;
  if (mayBeSameCartridge(cartridge, load.cartridge)) settlePowder();
  else dialogs.show(movedCartridgeQuestion(cartridge, load, document, settlePowder));
}
