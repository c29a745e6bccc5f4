import type { LocalData } from '../../document/local-data';
import { asCalledNow } from '../../records/parts/part-names';
import type { ReloadBatchRow } from '../batch/batch-row';
import { bulletText } from '../batch/loaded-with';
import { type HeldRecipe, isSameRecipe, recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { loadBesideOthers } from '../book/load-names';
import { type Clash, createMeeting, type Meet, type Stands, type Versions } from './meet-edits';

/** A batch as its open sheet has it, which may give it to another load than the record does. */
interface OpenSheet {
  /** The load that the record gave it when its sheet was last compared with that. */
  baseLoadId: string;
  loadId: string;
  held: HeldRecipe | null;
}

interface MetLoad extends Pick<OpenSheet, 'loadId' | 'held'> {
  clashes: readonly Clash[];
}

const bulletOf = ({ bullet, bulletWeightGrains }: SeenRecipe) => ({ bullet, bulletWeightGrains });

/** Part by part; the rest of a recipe stays mine. */
function meetRecipes(meet: Meet, { base, mine, theirs }: Versions<SeenRecipe>): SeenRecipe {
  const part = (label: string, member: 'cartridge' | 'powder' | 'primer' | 'brass') => ({
    [member]: meet(label, { base: base?.[member], mine: mine[member], theirs: theirs[member] }),
  });
  const bullets = { base: base && bulletOf(base), mine: bulletOf(mine), theirs: bulletOf(theirs) };
  return {
    ...mine,
    ...part('Cartridge', 'cartridge'),
    ...part('Powder', 'powder'),
    ...meet('Bullet', bullets, bulletText),
    ...part('Primer', 'primer'),
    ...part('Brass', 'brass'),
  };
}

/** The rounds hold what their load has got since its owner last compared the two; all else that is known of them stays. */
export function withPartsSince({ recipe, compared, recorded }: HeldRecipe, load: SeenRecipe): HeldRecipe {
  const versions = { base: asCalledNow(compared, load), mine: asCalledNow(recipe, load), theirs: load };
  return { recipe: meetRecipes(createMeeting('theirs').meet, versions), compared: load, recorded };
}

/**
 * For which load a batch is, and what is in its rounds, once the record says something new of that: what is said there of a part stands,
 * unless the sheet's new load has another one in its place.
 */
export function meetLoads(
  { baseLoadId, loadId, held }: OpenSheet,
  row: ReloadBatchRow,
  document: LocalData,
  stands: Stands = 'mine',
): MetLoad {
  if (loadId === baseLoadId && !held) return { loadId: row.loadId, held, clashes: [] };
  const { meet, clashes } = createMeeting(stands);
  const loads = { base: baseLoadId, mine: loadId, theirs: row.loadId };
  const metLoadId = meet('Load', loads, (id) => loadBesideOthers(document, id));
  const theirs = recipeOf(row);
  const asHeld = (recipe: SeenRecipe) => held && { ...held, recipe, recorded: theirs };
  // Parts belong to their load.
  if (clashes.length > 0) {
    const isMine = metLoadId === loadId;
    return { loadId: metLoadId, held: isMine && held ? asHeld(held.recipe) : null, clashes };
  }
  if (!held) return { loadId: metLoadId, held, clashes };
  const mine = asCalledNow(held.recipe, row);
  const base = row.loadId === baseLoadId && held.recorded ? asCalledNow(held.recorded, row) : undefined;
  const met = meetRecipes(meet, { base, mine, theirs });
  const isRecorded =
    metLoadId === row.loadId &&
    isSameRecipe({ ...met, powderChargeGrains: 0 }, { ...theirs, powderChargeGrains: 0 });
  return { loadId: metLoadId, held: isRecorded ? null : asHeld(met), clashes };
}
