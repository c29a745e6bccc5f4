import { Text } from 'react-native';
import { recordNotice } from '../record-words';
import { recordStyles } from './styles';

interface ChargeNoticeProps {
  kind: Parameters<typeof recordNotice>[0];
  item: object;
  document: Parameters<typeof recordNotice>[2];
  /** What the record is called, where it stands among others. */
  name?: string;
}

/** Stands at a record wherever it is shown, for as long as it has, or tells of, more powder than is published. */
export function ChargeNotice({ kind, item, document, name }: ChargeNoticeProps) {
  const notice = recordNotice(kind, item, document);
  if (notice === '') return null;
  return <Text style={recordStyles.warning}>{name ? `${name}: ${notice}` : notice}</Text>;
}
