import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import type { BatchConfirmation, DevelopmentBatch, RoundsElsewhere } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { fingerprinted } from '../values/fingerprint';
import { createDevelopmentId } from '../values/ids';
import { everHeld, everTaken, saidUntilNow, standingCount, withMoved } from './batch-versions';
import { confirmDevelopmentReloadBatch, roundsLeft } from './reload-batches';

// Rounds that were loaded for a former run, and count for a later one by now. Both boxes say so, and all else follows from that.

type Boxes = readonly Pick<DevelopmentBatch, 'id' | 'batchCode' | 'confirmations' | 'loadedAt'>[];
type Known = Pick<LoadDevelopmentSnapshot, 'developmentBatches' | 'runs'>;

interface Count {
  batch: DevelopmentBatch;
  actualRoundsLoaded: number;
  notes: string;
  powderLot?: string;
  takenApart?: number;
}

/** The later box with the rounds that were left in the former one, and that without them. */
export function takenOver(count: Count, { box, left }: { box: DevelopmentBatch; left: number }) {
  const from = [{ batchId: box.id, rounds: Math.min(left, count.actualRoundsLoaded) }];
  const filled = confirmDevelopmentReloadBatch({ ...count, origin: { from } });
  const { updatedAt } = filled;
  const leaving: BatchConfirmation = {
    id: createDevelopmentId('dev_batch_confirmation'),
    actualRoundsLoaded: (box.actualRoundsLoaded ?? 0) - left,
    loadedAt: updatedAt,
    notes: '',
    to: { batchId: filled.id, rounds: left },
  };
  const { fingerprint, ...former } = box;
  const confirmations = [...former.confirmations, leaving];
  return [filled, fingerprinted(withMoved({ ...former, confirmations, updatedAt }))];
}

/** Where the rounds in it are from. Once a box was empty, it is filled anew. */
function cameFrom(box: Boxes[number]): RoundsElsewhere[] {
  const said = saidUntilNow(box);
  const empty = said.findLastIndex(({ actualRoundsLoaded }) => actualRoundsLoaded === 0);
  return said.slice(empty + 1).some(({ from }) => from) ? everTaken(box) : [];
}

/** Some boxes only have a confirmation in common, that was the first one of the later box. */
const haveOneInCommon = (box: Boxes[number], former: Boxes[number]): boolean =>
  former.confirmations.some(({ id }, i) => i > 0 && id === box.confirmations[0]?.id);

/** The boxes of former runs that these rounds were taken out of. */
function formerBoxes<Box extends Boxes[number]>(box: Boxes[number], all: readonly Box[]): Box[] {
  const from = cameFrom(box);
  return all.filter((other) =>
    from.length > 0 ? from.some(({ batchId }) => batchId === other.id) : haveOneInCommon(box, other),
  );
}

/** What tells that two boxes share rounds: their ids, and those of confirmations that both have. */
const tiesOf = ({ id, confirmations }: Boxes[number]): string[] => [
  id,
  ...confirmations.flatMap((said) => [said.id, ...(said.from ?? []).map(({ batchId }) => batchId)]),
];

/** For each box those that rounds went through together with it: the others say nothing of it, and there are years of them. */
const boxesTogether = remembered((all: Boxes) => {
  const tied = new Map<string, Set<string>>();
  for (const box of all) {
    const ties = tiesOf(box);
    const [together = new Set<string>(), ...others] = new Set(ties.flatMap((tie) => tied.get(tie) ?? []));
    for (const tie of [...ties, ...others.flatMap((other) => [...other])]) {
      together.add(tie);
      tied.set(tie, together);
    }
  }
  const groups = [...grouped(all, ({ id }) => tied.get(id)).values()];
  return new Map(groups.flatMap((boxes) => boxes.map(({ id }) => [id, boxes])));
});

const togetherWith = <Box extends Boxes[number]>({ id }: Boxes[number], all: readonly Box[]) =>
  (boxesTogether(all).get(id) ?? all) as readonly Box[];

/** Two phones may have told it both ways round: no box comes before itself. */
const without = <Box extends Boxes[number]>(box: Boxes[number], all: readonly Box[]) =>
  all.filter(({ id }) => id !== box.id);

/** Whether rounds of a box count for another run by now. */
export const isTakenFrom = (box: Boxes[number], all: Boxes): boolean =>
  box.confirmations.some(({ to }) => to) ||
  togetherWith(box, all).some((other) => haveOneInCommon(other, box));

/** What stands on the box that the rounds really lie in. */
export const codeOnBox = (box: Boxes[number], all: Boxes): string => codeAmong(box, togetherWith(box, all));

function codeAmong(box: Boxes[number], all: Boxes): string {
  const others = without(box, all);
  const codes = formerBoxes(box, others).map((former) => codeAmong(former, others));
  return codes.length > 0 ? [...new Set(codes)].sort().join(' + ') : box.batchCode;
}

const resultOf = ({ runId, testPointId }: DevelopmentBatch, { runs }: Known) =>
  runs.find(({ id }) => id === runId)?.results.find((result) => result.testPointId === testPointId);

/** What became of the rounds of a former box, as all runs tell it. */
export function accountOf(former: DevelopmentBatch, known: Known) {
  const taken = known.developmentBatches.flatMap((box) =>
    everTaken(box).flatMap(({ batchId, rounds }) =>
      batchId === former.id && rounds > 0 ? { box, rounds } : [],
    ),
  );
  const held = everHeld(former);
  const fired = resultOf(former, known)?.actualShotsFired ?? 0;
  const own = Math.max(fired, former.actualRoundsLoaded ?? 0);
  return { held, fired, taken, surplus: taken.reduce((sum, { rounds }) => sum + rounds, own - held) };
}

/**
 * By how many rounds more is told of the boxes before this one than they ever held: shots were noted there late, or two phones have taken the
 * same rounds over. What its owner has counted all the same is none of them.
 */
function surplusOf(box: DevelopmentBatch, known: Known): number {
  const others = { ...known, developmentBatches: without(box, known.developmentBatches) };
  const surplus = formerBoxes(box, others.developmentBatches).reduce(
    (sum, former) => sum + Math.max(0, accountOf(former, known).surplus) + surplusOf(former, others),
    0,
  );
  return Math.max(0, surplus - (standingCount(box)?.surplus ?? 0));
}

/** The box before this one of which too much is told. */
function originOf(box: DevelopmentBatch, known: Known): DevelopmentBatch | undefined {
  const others = { ...known, developmentBatches: without(box, known.developmentBatches) };
  const formers = formerBoxes(box, others.developmentBatches);
  const own = formers.find((former) => accountOf(former, known).surplus > 0);
  return own ?? formers.map((former) => originOf(former, others)).find(Boolean);
}

/**
 * Another count of a box. Whoever was asked how many are left says by that how many it ever had from the former ones; otherwise those that are
 * missing were fired or taken apart. Where more is told of those boxes all the same, its owner has seen it by now.
 */
export function countedAnew(count: Count, known: Known): DevelopmentBatch {
  const { batch, actualRoundsLoaded } = count;
  const taken = cameFrom(batch);
  if (taken.length === 0 || batch.actualRoundsLoaded === 0) return confirmDevelopmentReloadBatch(count);
  let rest = surplusOf(batch, known) > 0 ? actualRoundsLoaded : Number.POSITIVE_INFINITY;
  const from = taken.map(({ batchId, rounds }) => {
    const held = Math.min(rounds, rest);
    rest -= held;
    return { batchId, rounds: held };
  });
  const counted = confirmDevelopmentReloadBatch({ ...count, origin: { from } });
  const others = without(counted, known.developmentBatches);
  const surplus = surplusOf(counted, { ...known, developmentBatches: [...others, counted] });
  return surplus > 0 ? confirmDevelopmentReloadBatch({ ...count, origin: { from, surplus } }) : counted;
}

/** A box of which only its owner knows how many rounds are left. */
export interface BoxInDoubt {
  box: DevelopmentBatch;
  /** The box of which too much is told. */
  origin: DevelopmentBatch;
  fired: number;
  left: number;
  /** How many there would be if all is true that was noted elsewhere. */
  perhaps: number;
}

export function boxesInDoubt(known: Known): BoxInDoubt[] {
  const all = known.developmentBatches;
  const later = all.filter(({ confirmations }) => confirmations.some(({ from }) => from));
  return later.flatMap((box) => {
    const result = resultOf(box, known);
    const left = roundsLeft(box, result);
    const near = { ...known, developmentBatches: togetherWith(box, all) };
    const surplus = left > 0 ? surplusOf(box, near) : 0;
    const origin = surplus > 0 && originOf(box, near);
    if (!origin) return [];
    return { box, origin, fired: result?.actualShotsFired ?? 0, left, perhaps: Math.max(0, left - surplus) };
  });
}
