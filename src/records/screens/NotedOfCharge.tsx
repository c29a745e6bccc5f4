import { QuietLine } from '../../ui/QuietLine';
import { notedOfCharge } from '../charges/charge-doubts';
import { type KnownCharge, type Recipe, remarksIn } from '../charges/known-charge';
import type { PublishedCharge } from '../charges/published-charges';

interface NotedOfChargeProps {
  grains: number;
  known: Pick<KnownCharge, 'remarks'>;
}

/** What its owner has noted of so much powder, wherever it may be loaded again. */
export function NotedOfCharge({ grains, known }: NotedOfChargeProps) {
  const texts = notedOfCharge(grains, known);
  return texts.length > 0 ? <QuietLine lines={3} texts={texts} /> : null;
}

export const NotedOfLoad = ({ load, published }: { load: Recipe; published: readonly PublishedCharge[] }) => (
  <NotedOfCharge grains={load.powderChargeGrains} known={{ remarks: remarksIn(load, published) }} />
);
