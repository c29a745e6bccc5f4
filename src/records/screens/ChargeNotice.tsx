import { Text } from 'react-native';
import type { DocumentStore } from '../../document/document-store';
import { textStyles } from '../../ui/styles/text';
import { lackOfMaximum } from '../charges/charge-doubts';
import { knownInAccount, type Recipe } from '../charges/known-charge';
import { saidToBeOne } from '../charges/said-to-be-one';
import { recordNotice } from '../record-words';
import { SaidBefore } from './SaidBefore';
import { recordStyles } from './styles';

interface ChargeNoticeProps {
  kind: Parameters<typeof recordNotice>[0];
  item: object;
  document: Parameters<typeof recordNotice>[2];
  /** What the record is called, where it stands among others. */
  name?: string;
  /** What a field beside it asks already. */
  asked?: string;
}

/** Stands at a record wherever it is shown, for as long as it has, or tells of, more powder than is published. */
export function ChargeNotice({ kind, item, document, name, asked = '' }: ChargeNoticeProps) {
  const notice = recordNotice(kind, item, document).replace(asked, '').trim();
  if (notice === '') return null;
  return <Text style={recordStyles.warning}>{name ? `${name}: ${notice}` : notice}</Text>;
}

interface LoadNoticeProps extends Pick<ChargeNoticeProps, 'document'> {
  load: Recipe;
  documents: Pick<DocumentStore, 'update'>;
}

/**
 * The same at a load's card, with the way back from an answer by which another powder's or bullet's maximum holds for it; or that none is known
 * there.
 */
export function LoadNotice({ load, document, documents }: LoadNoticeProps) {
  const known = knownInAccount(load, document);
  if (recordNotice('load', load, document) === '') {
    const lack = lackOfMaximum(load.powderChargeGrains, known, document);
    return lack === '' ? null : <Text style={textStyles.smallMuted}>{lack}</Text>;
  }
  return (
    <>
      <ChargeNotice document={document} item={load} kind="load" />
      <SaidBefore documents={documents} said={saidToBeOne(known)} />
    </>
  );
}
