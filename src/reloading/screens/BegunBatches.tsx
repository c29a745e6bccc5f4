/*
 * Lists the batches that were begun but not stored, each with its name, its load and the lines a
 * stored batch would show. GO ON opens the batch under the id it already has, and DISCARD drops it
 * by that id after a question. With none begun, nothing is drawn, not even the heading.
 */
import { Text, View } from 'react-native';
import { askToDiscard } from '../../core/asking';
import { useCore, useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { Button, buttonStyles } from '../../ui/Button';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { storedBatchFromRecord } from '../batch/batch-row';
import { batchCardTexts, nameOfBatch } from '../book/card-texts';
import { loadBesideOthers } from '../book/load-names';
import { createReloading } from '../reloading';

/** What was typed into new batches and never saved: only this phone has it, so it stands before all else. */
export function BegunBatches({ document }: { document: LocalData }) {
  const { dialogs } = useCore().platform;
  const { begunBatches, dropBegun, openBatch } = useSubject(createReloading);
  const batches = begunBatches();
  if (batches.length === 0) return null;
  // The card texts are made for stored rows, so each batch is turned into such a row just for
  // drawing; this saves nothing. The name comes from the batch itself, and the line with its load
  // comes before the others.
  return (
    <Section accent="orange" eyebrow="NOT SAVED YET" title="You began a batch">
      {batches.map((batch) => (
        <View key={batch.id} style={cardStyles.recordCard}>
          <Text accessibilityRole="header" style={textStyles.cardTitle}>
            {nameOfBatch(batch)}
          </Text>
          {[
            loadBesideOthers(document, batch.loadId),
            ...batchCardTexts(storedBatchFromRecord(batch)).lines,
          ].map((line) => (
            <Text key={line} style={textStyles.cardBody}>
              {line}
            </Text>
          ))}
          <View style={buttonStyles.buttonRow}>
            <Button label="GO ON" onPress={() => openBatch(batch.id)} style={buttonStyles.buttonGrow} />
            <Button
              label="DISCARD"
              onPress={() => askToDiscard(dialogs, () => dropBegun(batch.id))}
              style={buttonStyles.buttonGrow}
              variant="ghost"
            />
          </View>
        </View>
      ))}
    </Section>
  );
}
