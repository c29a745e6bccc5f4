/*
 * Decides what the load-development tab shows while its workspace comes into being. Without a
 * bench there is either a stated reason or a spinner. With one, the bench's phase leads to a
 * waiting text, a failed opening with a retry, or the workbench page. The bench travels down
 * through BenchContext and the settings through ChosenUnits, so what is drawn beneath depends on
 * both providers standing above it.
 */
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { createDevelopmentSession } from '../../account/development-session/development-session';
import { useDocument, useSubject } from '../../core/core-context';
import { FormPage } from '../../ui/form/FormPage';
import { LdButton } from '../../ui/strong/LdButton';
import { LdErrorDisclosure } from '../../ui/strong/LdErrorDisclosure';
import { textStyles } from '../../ui/styles/text';
import { outdoorColors } from '../../ui/theme';
import { createLoadDevelopment } from '../load-development';
import { BenchContext, useWorkbench, useWorkbenchState } from './bench-context';
import { ChosenUnits } from './chosen-units';
import { WorkbenchPage } from './WorkbenchPage';

export function LoadDevelopmentTab() {
  const bench = useStore(useSubject(createLoadDevelopment));
  const settings = useDocument((document) => document.settings);
  const reason = useStore(useSubject(createDevelopmentSession), (state) => state.connectedDevelopmentReason);
  if (bench) {
    // The key is the owner's user id, so a change of account mounts the whole subtree afresh.
    // Without it, state held in these screens would carry over from one owner to the next.
    return (
      <BenchContext key={bench.workbench.ownerUserId} value={bench}>
        <ChosenUnits value={settings}>
          <Workbench />
        </ChosenUnits>
      </BenchContext>
    );
  }
  return (
    <FormPage>
      {reason ? (
        <Text style={textStyles.cardBody}>{reason}</Text>
      ) : (
        <Waiting text="Verifying the signed-in account…" />
      )}
    </FormPage>
  );
}

/**
 * Workbench looks these up by phase once 'open' and 'failed' are ruled out. A further phase needs
 * its own text here, or it falls through to a spinner with no words.
 */
const WAITING = {
  opening: 'Opening load-development workspace…',
  'still opening':
    'Still reading your plans and results. This phone takes longer than usual, and they will open by themselves. Until then you can use the other tabs. If nothing comes within a few minutes, close the app and open it again: nothing is lost.',
};

function Workbench() {
  const phase = useWorkbenchState((state) => state.phase);
  if (phase === 'open') return <WorkbenchPage />;
  return <FormPage>{phase === 'failed' ? <OpenFailure /> : <Waiting text={WAITING[phase]} />}</FormPage>;
}

const Waiting = ({ text }: { text: string }) => (
  <View style={styles.waiting}>
    <ActivityIndicator color={outdoorColors.text} />
    <Text style={textStyles.cardBody}>{text}</Text>
  </View>
);

/**
 * Pressing the button calls the workbench's own open again, and the phase it then sets swaps this
 * page for the spinner or the workbench.
 */
function OpenFailure() {
  const { open } = useWorkbench();
  const openFailure = useWorkbenchState((state) => state.openFailure);
  return (
    <>
      <LdErrorDisclosure detail={openFailure} title="Could not open the local workspace" />
      <Text style={textStyles.cardBody}>
        No local plan, revision, run or result was deleted or replaced. Retry the same account-isolated local
        operation.
      </Text>
      <LdButton compact label="RETRY LOCAL WORKSPACE" onPress={open} primary />
    </>
  );
}

const styles = StyleSheet.create({ waiting: { alignItems: 'center', gap: 12, paddingVertical: 40 } });
