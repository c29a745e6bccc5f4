import type { LocalData } from '../../document/local-data';
import type { Recipe } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { repeatedLengths } from '../../records/rounds/length-doubts';
import { testedLengths } from '../../records/rounds/load-lengths';
import type { UsualLengths } from '../../records/rounds/round-lengths';
import type { ReloadRecordBatch } from './batch-types';
import { bulletText } from './loaded-with';
import { batchRows, toldMeasurement } from './stored-batches';

/** How long rounds of this load are: as they were tested, or else as its other batches with this bullet were made. */
export function usualLengths(
  { id, loadId }: Pick<ReloadRecordBatch, 'id' | 'loadId'>,
  rounds: Recipe,
  load: LoadProfile | undefined,
  document: Pick<LocalData, 'reloadBatches'>,
): UsualLengths {
  const tested = load && testedLengths(load, rounds);
  if (tested) {
    return { coal: [tested.coal], cbto: [tested.cbto], rounds: 'those that its load was tested with' };
  }
  const others = batchRows(document).filter(
    (other) => other.id !== id && other.loadId === loadId && bulletText(other) === bulletText(rounds),
  );
  const madeWith = (name: 'coalMm' | 'cbtoMm') =>
    repeatedLengths(others.map((other) => toldMeasurement(other, name) ?? Number.NaN));
  return {
    coal: madeWith('coalMm'),
    cbto: madeWith('cbtoMm'),
    rounds: `in the other ${others.length > 1 ? 'batches' : 'batch'} of its load`,
  };
}
