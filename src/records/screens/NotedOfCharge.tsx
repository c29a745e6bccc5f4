import { textOf } from '../../shared/stored-values';
import { QuietLine } from '../../ui/QuietLine';
import { ownNote } from '../app-notes';
import { notedOfCharge } from '../charges/charge-doubts';
import { knownInAccount, type Maxima, type Recipe } from '../charges/known-charge';
import { notedText, quotesIn } from '../charges/noted-rounds';

interface NotedOfChargeProps {
  grains: number;
  known: Parameters<typeof notedOfCharge>[1];
  /** What was written of these very rounds. */
  notes?: string;
}

/** What its owner has noted of so much powder, wherever it may be loaded again. */
export function NotedOfCharge({ grains, known, notes = '' }: NotedOfChargeProps) {
  // An accepted load quotes in its notes what was written of its rounds.
  const remarks = known.remarks?.filter(({ note }) => !notes.includes(`“${note}”`));
  const others = notedOfCharge(grains, { ...known, remarks });
  const texts = [...(notes ? [`NOTED: ${quotesIn(notes).join('\n')}`] : []), ...others];
  const gist = [...(notes ? [notedText([notes])] : []), ...others];
  return texts.length > 0 ? <QuietLine gist={gist} lines={3} texts={texts} /> : null;
}

interface NotedOfLoadProps {
  load: Recipe & { notes?: string };
  document: Maxima;
}

/** No rule understands all that people write of powder: beside a charge, it is read. */
export const NotedOfLoad = ({ load, document }: NotedOfLoadProps) => (
  <NotedOfCharge
    grains={load.powderChargeGrains}
    known={knownInAccount(load, document)}
    notes={load.powderChargeGrains > 0 ? ownNote(textOf(load.notes)) : ''}
  />
);
