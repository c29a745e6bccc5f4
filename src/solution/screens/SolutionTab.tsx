import { type ReactNode, type RefObject, useRef } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import type { RecordTab } from '../../core/navigation';
import { createFormRequests } from '../../records/form-requests';
import { Button, buttonStyles } from '../../ui/Button';
import { NoticeLink } from '../../ui/NoticeLink';
import { type FiringContext, firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { ActiveProfileBar, type ActiveProfileBarProps } from './ActiveProfileBar';
import type { ConditionsProps } from './ConditionFields';
import { EnvironmentSuggestionCard } from './EnvironmentSuggestionCard';
import { profileDetailValues } from './profile-texts';
import { RangeConditions, TrajectoryRefinements } from './RangeConditions';
import { ChooseLoadPrompt, ChooseRiflePrompt } from './SetupPrompts';
import { StoredSolutionCard } from './StoredSolutionCard';
import { useCard } from './use-card';

/** The same by voice; they come from a subject that stands on this one. */
export interface VoiceControls {
  button: ReactNode;
  status: ReactNode;
  rangeMode: ReactNode;
}

/** Conditions in, turret clicks out. Each part follows only what it shows, so that typing stays quick. */
export function SolutionTab({ voice }: { voice?: VoiceControls }) {
  const { activeRifle, activeLoad } = useFiringContext();
  const buttons = useRef<View>(null);
  if (!activeRifle || !activeLoad) {
    return (
      <>
        <Setup />
        <Solution />
      </>
    );
  }
  return (
    <>
      <ActiveProfile presentation="profile-card" />
      <Conditions />
      <Calculate place={buttons} voice={voice} />
      <Solution head={buttons} />
      <Suggestion />
      {voice?.rangeMode}
      <Refinements />
    </>
  );
}

const useFiringContext = (): FiringContext => useDocument(firingContext);

function useOpenRecords() {
  const { navigation } = useCore();
  return (recordTab: RecordTab) => navigation.goTo({ tab: 'records', recordTab });
}

/** The active rifle and load, and the way to change them; other tabs show it as a bar. */
export function ActiveProfile({ presentation }: Pick<ActiveProfileBarProps, 'presentation'>) {
  const context = useFiringContext();
  const settings = useDocument((document) => document.settings);
  const activeRifleId = useDocument((document) => document.activeRifleId);
  const activeLoadId = useDocument((document) => document.activeLoadId);
  const { selectRifle, selectLoad } = useSubject(createSolution);
  const openRecords = useOpenRecords();
  return (
    <ActiveProfileBar
      activeLoadId={activeLoadId}
      activeRifleId={activeRifleId}
      detailValues={profileDetailValues(context, settings)}
      loads={context.compatibleLoads}
      onCreateLoad={(rifleId) => {
        selectRifle(rifleId, false);
        openRecords('loads');
      }}
      onCreateRifle={() => openRecords('rifles')}
      onSelectLoad={selectLoad}
      onSelectRifle={selectRifle}
      presentation={presentation}
      rifles={context.visibleRifles}
    />
  );
}

function Setup() {
  const context = useFiringContext();
  const { selectRifle, selectLoad } = useSubject(createSolution);
  const openRecords = useOpenRecords();
  if (!context.activeRifle) {
    return (
      <ChooseRiflePrompt
        onCreateRifle={() => openRecords('rifles')}
        onSelectRifle={selectRifle}
        rifles={context.visibleRifles}
      />
    );
  }
  return (
    <ChooseLoadPrompt
      context={context}
      onCreateLoad={() => openRecords('loads')}
      onSelectLoad={selectLoad}
      onSelectRifle={selectRifle}
      rifle={context.activeRifle}
    />
  );
}

function useConditions(): ConditionsProps {
  const environment = useDocument((document) => document.environment);
  const settings = useDocument((document) => document.settings);
  const { editConditions, calculate, unreadable } = useSubject(createSolution);
  return { environment, settings, unreadable, onEdit: editConditions, onCalculate: calculate };
}

function Conditions() {
  const { toggle } = useSubject(createSolution);
  return (
    <RangeConditions
      expanded={useCard().conditions}
      onToggle={() => toggle('conditions')}
      {...useConditions()}
    />
  );
}

const Refinements = () => <TrajectoryRefinements {...useConditions()} />;

function Calculate({ voice, place }: { voice?: VoiceControls; place: RefObject<View | null> }) {
  const { profileReadiness } = useFiringContext();
  const { calculate } = useSubject(createSolution);
  const { complete } = useSubject(createFormRequests);
  const isReady = profileReadiness.length === 0;
  return (
    <>
      <View ref={place} style={buttonStyles.buttonRow}>
        <Button
          disabled={!isReady}
          label="CALCULATE + ANNOUNCE"
          onPress={calculate}
          style={buttonStyles.buttonGrow}
        />
        {voice?.button}
      </View>
      {voice?.status}
      {!isReady && (
        <NoticeLink
          onPress={() => complete(profileReadiness[0] ?? '')}
          text={`COMPLETE PROFILE: ${profileReadiness.join(' · ')}`}
        />
      )}
    </>
  );
}

function Solution({ head }: { head?: RefObject<View | null> }) {
  const { platform } = useCore();
  const { speechStatus, toggle, calculate, announce, unreadable } = useSubject(createSolution);
  useStore(unreadable.typed);
  const solution = useDocument((document) => document.lastSolution);
  const { details } = useCard();
  return (
    <StoredSolutionCard
      clock={platform.clock}
      context={useFiringContext()}
      detailsOpen={details}
      environment={useDocument((document) => document.environment)}
      head={head}
      isReadable={unreadable.faults().length === 0}
      onAnnounce={announce}
      onRecalculate={calculate}
      onToggleDetails={() => toggle('details')}
      settings={useDocument((document) => document.settings)}
      solution={solution}
      speechStatus={useStore(speechStatus)}
      timers={platform.timers}
    />
  );
}

function Suggestion() {
  const { request, platform } = useCore();
  const { applySuggestion } = useSubject(createSolution);
  return (
    <EnvironmentSuggestionCard
      onApplySuggestion={applySuggestion}
      ports={platform}
      provenance={useDocument((document) => document.environmentProvenance)}
      request={request}
      shotAzimuthDeg={useDocument((document) => document.environment.azimuthDeg)}
    />
  );
}
