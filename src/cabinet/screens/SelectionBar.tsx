/*
 * Draws the dock for the selected records: how many there are, their names, the last error and the
 * one bulk action on offer. It keeps no state of its own; the cabinet supplies the selection and
 * whether all names are shown, and its callbacks change them. With nothing selected the dock
 * remains only for an error.
 */
import { ScrollView, Text, View } from 'react-native';
import { ActionButton } from './ActionButton';
import { cabinetStyles as styles } from './styles';
import type { Cabinet } from './use-cabinet';

/**
 * Up to three names appear at once. A fourth replaces them all with a button until showAllNames is
 * called.
 */
const NAMES_SHOWN_AT_ONCE = 3;

/** Stays in reach below the list, however far down the selected records are; so does what went wrong. */
export function SelectionBar({ cabinet }: { cabinet: Cabinet }) {
  const { selected, error, pendingKey, bulkAction, allNamesShown } = cabinet;
  const count = selected.length;
  if (count === 0) {
    // An error can outlast the selection, so it is still told here, without the promise that the
    // selection is kept.
    return error === '' ? null : (
      <View style={styles.dock}>
        <ErrorLine text={`${error} Check the record status before trying the action again.`} />
      </View>
    );
  }
  const namesShown = count <= NAMES_SHOWN_AT_ONCE || allNamesShown;
  // Whichever key is pending, both applying and clearing wait until it is null again.
  const busy = pendingKey !== null;
  // Anything but a restore is worded and coloured as a move to Trash.
  const restores = bulkAction === 'restore';
  return (
    <View style={styles.dock}>
      <View style={styles.selectionHead}>
        <Text aria-live="polite" style={styles.selectionCount}>
          {count} selected
        </Text>
        {!namesShown && (
          <ActionButton
            accessibilityLabel={`Show names of all ${count} selected records`}
            label={`SHOW ALL ${count} SELECTED NAMES`}
            onPress={cabinet.showAllNames}
            testID="cabinet-selection-names-toggle"
            tone="neutral"
          />
        )}
      </View>
      {namesShown && (
        <ScrollView style={styles.selectionNames}>
          <Text selectable style={styles.selectionText} testID="cabinet-selection-summary">
            {selected.map(({ label }) => label).join(' • ')}
          </Text>
        </ScrollView>
      )}
      {error !== '' && (
        <ErrorLine
          text={`${error} Your selection is still kept. Check the record status before trying again.`}
        />
      )}
      <View style={styles.selectionActions}>
        <ActionButton
          accessibilityLabel={`${restores ? 'Restore' : 'Move to Trash'} ${count} selected records`}
          disabled={busy}
          label={restores ? 'RESTORE SELECTED' : 'MOVE SELECTED TO TRASH'}
          onPress={cabinet.runBulkLifecycle}
          style={styles.grow}
          testID="cabinet-selection-apply"
          tone={restores ? 'success' : 'danger'}
        />
        <ActionButton
          accessibilityLabel="Clear selected records"
          disabled={busy}
          label="CLEAR"
          onPress={cabinet.clearSelection}
          testID="cabinet-selection-clear"
          tone="neutral"
        />
      </View>
    </View>
  );
}

/**
 * An assertive live region, so a screen reader speaks the error at once; the count above is
 * announced politely.
 */
function ErrorLine({ text }: { text: string }) {
  return (
    <Text
      accessibilityRole="alert"
      aria-live="assertive"
      style={styles.error}
      testID="cabinet-selection-error"
    >
      {text}
    </Text>
  );
}
