import { Text } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { QuietLine } from '../../ui/QuietLine';
import { notedOfCharge } from '../charges/charge-doubts';
import { knownInAccount, type Recipe } from '../charges/known-charge';
import { type NotedCharge, notedText, quotesIn } from '../charges/noted-rounds';
import { toldNotes } from '../rounds/noted-lines';
import { recordStyles } from './styles';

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
  const { pressing, others } = notedOfCharge(grains, { ...known, remarks });
  const texts = [...(notes ? [`NOTED: ${quotesIn(notes).join('\n')}`] : []), ...others];
  const gist = [...(notes ? [notedText([notes])] : []), ...others];
  return (
    <>
      {pressing.length > 0 && <Text style={recordStyles.warning}>{pressing.join('\n')}</Text>}
      {texts.length > 0 && <QuietLine gist={gist} lines={3} texts={texts} />}
    </>
  );
}

/** What was noted of such rounds elsewhere than at this load. */
export type NotedElsewhere = (load: Recipe & { id?: string }, document: LocalData) => readonly NotedCharge[];

interface NotedOfLoadProps {
  load: Parameters<NotedElsewhere>[0] & Parameters<typeof toldNotes>[0];
  document: LocalData;
  elsewhere?: NotedElsewhere;
}

/** No rule understands all that people write of powder: beside a charge, it is read. */
export function NotedOfLoad({ load, document, elsewhere = () => [] }: NotedOfLoadProps) {
  const known = knownInAccount(load, document);
  return (
    <NotedOfCharge
      grains={load.powderChargeGrains}
      known={{ ...known, remarks: [...(known.remarks ?? []), ...elsewhere(load, document)] }}
      notes={load.powderChargeGrains > 0 ? toldNotes(load) : ''}
    />
  );
}
