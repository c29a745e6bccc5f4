/*
 * Holds the choices for a sheet of practice targets and passes them to three sections: design,
 * physical output and actions. Each section gets the same choices and hands back a changed set, so
 * a change in one shows in the others at the next render. One outcome is shared by all actions,
 * and while it is busy the choices and the buttons are locked.
 */
import { useRef, useState } from 'react';
import { ScrollView, Text } from 'react-native';
import { useOutcome } from '../../core/use-outcome';
import { QuietLine } from '../../ui/QuietLine';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { pageStyles } from '../../ui/styles/page';
import { INITIAL_CHOICES } from '../library/choices';
import type { GenericTargetOutput } from '../library/generic-output';
import { DesignChoice } from './DesignChoice';
import { OutputActions } from './OutputActions';
import { PhysicalOutput } from './PhysicalOutput';

const UNLINKED =
  'This generic PDF contains no QR code and no account, profile, plan, revision, step, run or test-point identity.';

/**
 * Describes the way in words because the button that leads there is drawn only when onMeasurable
 * is given.
 */
const SHOOTING_ONLY =
  'These sheets are for shooting only: no photo of them can be measured. The sheets that TallowVane measures from a photo are printed under MY WORKSPACE → DOPE → Generate a linked evidence target.';

interface TargetLibraryScreenProps {
  output: GenericTargetOutput;
  onBack?: () => void;
  /** Leads to the sheets whose photos are measured. */
  onMeasurable?: () => void;
  /**
   * Locks the three sections only; the buttons for going back and for the measured sheets heed
   * just a running action, so the user can still leave.
   */
  disabled?: boolean;
}

/** Prints practice targets that belong to no test, plan or run. */
export function TargetLibraryScreen({
  output,
  onBack,
  onMeasurable,
  disabled = false,
}: TargetLibraryScreenProps) {
  const [choices, setChoices] = useState(INITIAL_CHOICES);
  const outcome = useOutcome('The generic target document could not be prepared.');
  // An action in progress has a text in doing, and null means that nothing is running.
  const isBusy = outcome.doing !== null;
  // Needed to scroll down to the outcome, which stands at the end of the page and may be out of
  // view.
  const page = useRef<ScrollView>(null);
  // Locking the choices during an action keeps what is on the screen the same as what was sent
  // out.
  const part = { choices, disabled: disabled || isBusy, onChange: setChoices };
  return (
    <ScrollView
      contentContainerStyle={pageStyles.contentInner}
      keyboardShouldPersistTaps="handled"
      ref={page}
      style={pageStyles.app}
    >
      {onBack && <LdButton compact disabled={isBusy} label="← BACK" onPress={onBack} />}
      <LdSection eyebrow="STANDALONE · NO TEST REQUIRED" title="Target Library / Print Targets">
        <Text style={common.text}>
          Choose a target design, its exact printed size, targets per page and page copies. Print, save or
          share it without creating a Load Development plan or run.
        </Text>
        <LdNotice>{SHOOTING_ONLY}</LdNotice>
        {onMeasurable && (
          <LdButton disabled={isBusy} label="PRINT A SHEET TO MEASURE" onPress={onMeasurable} />
        )}
        <QuietLine onStrong texts={[UNLINKED]} />
      </LdSection>
      <DesignChoice {...part} />
      <PhysicalOutput {...part} />
      <OutputActions
        {...part}
        onAnswered={() => page.current?.scrollToEnd()}
        outcome={outcome}
        output={output}
      />
    </ScrollView>
  );
}
