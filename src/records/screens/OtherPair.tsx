import { Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { otherPairText } from '../names/pair-name';
import { recordStyles } from './styles';

interface OtherPairProps {
  /** "This Range Day" */
  what: string;
  rifleId: string;
  loadId: string;
}

/** Stands first in whatever may belong to another rifle or load than those in use: nobody corrects the wrong one's results. */
export function OtherPair({ what, ...pair }: OtherPairProps) {
  const text = useDocument((document) => otherPairText(document, what, pair));
  return text ? <Text style={recordStyles.warning}>{text}</Text> : null;
}
