import { Fragment } from 'react';
import { Text } from 'react-native';
import type { DocumentStore } from '../../document/document-store';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { withConfirmed } from '../called-right';
import type { SaidOfTwoNames } from '../charges/said-to-be-one';

interface SaidBeforeProps {
  said: readonly SaidOfTwoNames[];
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beside a charge whose maximum hangs on what its owner has answered of two names, with the way to take that back. */
export const SaidBefore = ({ said, documents }: SaidBeforeProps) =>
  said.map(({ message, answer: { label, keeps } }) => (
    <Fragment key={message}>
      <Text style={textStyles.smallMuted}>{message}</Text>
      <Button compact label={label} onPress={() => documents.update(withConfirmed(keeps))} variant="ghost" />
    </Fragment>
  ));
