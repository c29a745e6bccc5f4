import { Text } from 'react-native';
import { textStyles } from '../../ui/styles/text';
import { saidOfMaximum } from '../charges/charge-doubts';

interface PublishedBesideProps {
  grains: number;
  known: Parameters<typeof saidOfMaximum>[1];
}

/** Stands where somebody enters how much powder is loaded: a slip in a maximum shows there, and that there is none. */
export function PublishedBeside({ grains, known }: PublishedBesideProps) {
  const said = saidOfMaximum(grains, known);
  return said ? <Text style={textStyles.smallMuted}>{said}</Text> : null;
}
