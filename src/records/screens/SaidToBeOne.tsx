import { Fragment } from 'react';
import { Text } from 'react-native';
import type { DocumentStore } from '../../document/document-store';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { withConfirmed } from '../called-right';
import type { KnownCharge } from '../charges/known-charge';
import { saidToBeOne } from '../charges/said-to-be-one';

interface SaidToBeOneProps {
  known: KnownCharge;
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beside a charge that is held to another name's maximum by its owner's answer, with the way to take that back. */
export const SaidToBeOne = ({ known, documents }: SaidToBeOneProps) =>
  saidToBeOne(known).map(({ message, answer: { label, keeps } }) => (
    <Fragment key={message}>
      <Text style={textStyles.smallMuted}>{message}</Text>
      <Button compact label={label} onPress={() => documents.update(withConfirmed(keeps))} variant="ghost" />
    </Fragment>
  ));
