/*
 * Puts a manual storage check on a card: a text that nobody needs it, one button and a line with
 * the outcome. The check itself and its state live in a store that is made here from the
 * platform's databases; the component only draws that store and passes on the press.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../../core/core-context';
import { createSqliteLifetimeCard } from '../../document/storage/storage-diagnostics';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';

/** Checks, on a disposable file, that the phone's database behaves as the app relies on. */
export function SqliteLifetimeDiagnostic() {
  const { platform } = useCore();
  // Made by the initialiser, once for each mounting. Made anew at every render, the store would
  // lose its status just when a change of it is to be drawn.
  const [card] = useState(() => createSqliteLifetimeCard({ databases: platform.databases }));
  // `canRun` alone decides whether the button can be pressed; `isRunning` changes only its label.
  const { status, isRunning, canRun } = useStore(card);
  return (
    <View accessibilityLabel="SQLite native lifecycle diagnostic" role="group" style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>
        You don’t need this to shoot or to keep your records: it tests the phone’s storage with a file of its
        own, and changes nothing of yours.
      </Text>
      <Text style={textStyles.cardTitle}>SQLite native lifecycle diagnostic</Text>
      <Text style={textStyles.smallMuted}>
        Manual only. It explicitly releases a duplicate disposable native wrapper, exercising the same native
        release hook as wrapper collection. This is not a claim that a garbage-collection schedule was
        reproduced.
      </Text>
      <Button
        accessibilityHint="Runs once in this app process against a disposable database, then remains disabled until restart."
        disabled={!canRun}
        label={isRunning ? 'Running…' : 'Run disposable lifecycle probe'}
        onPress={card.run}
        variant="secondary"
      />
      <Text aria-live="polite" selectable style={textStyles.smallMuted}>
        {status}
      </Text>
    </View>
  );
}
