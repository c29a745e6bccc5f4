import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../../core/core-context';
import { textStyles } from '../../../ui/styles/text';
import { partsText } from '../../batch/seen-recipe';
import { findBatchRow } from '../../batch/stored-batches';
import { createReloading } from '../../reloading';

/** A charge is true only beside what it was loaded with, and the load may say something else by now. */
export function RoundsOf({ batchId }: { batchId: string }) {
  const begun = useStore(useSubject(createReloading), (desk) => desk.begun);
  const told = useDocument((document) => {
    const rounds = findBatchRow(document, batchId) ?? (begun?.batch.id === batchId && begun.held.recipe);
    return rounds ? partsText(rounds) : '';
  });
  if (told === '') return null;
  return <Text style={[textStyles.cardBody, { marginBottom: 8 }]}>Loaded with {told}.</Text>;
}
