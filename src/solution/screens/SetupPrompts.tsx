import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useDocument } from '../../core/core-context';
import { nameAmong } from '../../records/load-words';
import type { PutAway } from '../../records/put-away';
import type { RifleProfile } from '../../records/record-types';
import { ChargeNotice } from '../../records/screens/ChargeNotice';
import { recordStyles } from '../../records/screens/styles';
import { Button } from '../../ui/Button';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';
import type { FiringContext } from '../firing-context';
import { solutionTabStyles as styles } from './styles';
import { UnfitLoad } from './UnfitLoad';

interface LostRecordProps extends Pick<PutAway, 'text' | 'restore'> {
  onRestore?: () => void;
}

/** Why there is nothing to calculate with any more. */
export function LostRecord({ text, restore, onRestore }: LostRecordProps) {
  return (
    <>
      <Text aria-live="polite" style={recordStyles.warning}>
        {text}
      </Text>
      {restore && onRestore && <Button label={restore} onPress={onRestore} />}
    </>
  );
}

interface ChooseRiflePromptProps {
  notice?: ReactNode;
  rifles: readonly RifleProfile[];
  onSelectRifle: (rifleId: string) => void;
  onCreateRifle: () => void;
}

/** No rifle is active: there is none yet, or the active one was put away. */
export function ChooseRiflePrompt({ notice, rifles, onSelectRifle, onCreateRifle }: ChooseRiflePromptProps) {
  return (
    <>
      <Hero text="No active rifle is selected." title="Create or restore a rifle" />
      <Section accent="orange" eyebrow="GET STARTED" title="Build your first setup">
        {notice}
        <Text style={textStyles.cardBody}>
          Create a rifle manually or select a published rifle from the connected server. Your completed setup
          remains available offline.
        </Text>
        {rifles.length > 0 && (
          <ChoiceRow choices={rifles.map(choiceOf)} label="Rifle" onChange={onSelectRifle} value="" />
        )}
        <Button
          label="CREATE RIFLE PROFILE"
          onPress={onCreateRifle}
          variant={notice ? 'secondary' : 'primary'}
        />
      </Section>
    </>
  );
}

interface ChooseLoadPromptProps {
  notice?: ReactNode;
  rifle: RifleProfile;
  context: FiringContext;
  onSelectRifle: (rifleId: string) => void;
  onSelectLoad: (loadId: string) => void;
  onCreateLoad: () => void;
}

/** The active rifle has no load chosen yet. */
export function ChooseLoadPrompt({
  notice,
  rifle,
  context,
  onSelectRifle,
  onSelectLoad,
  onCreateLoad,
}: ChooseLoadPromptProps) {
  const loads = context.compatibleLoads.filter(({ rifleId }) => rifleId === rifle.id);
  const hasLoads = loads.length > 0;
  const document = useDocument((latest) => latest);
  return (
    <>
      <Hero text="No load profile is selected for this rifle." title={rifle.name} />
      <Section
        accent="orange"
        eyebrow="ACTIVE PAIR"
        title={hasLoads ? 'Select a load profile' : 'Add a load profile'}
      >
        {notice}
        <ChoiceRow
          choices={context.visibleRifles.map(choiceOf)}
          label="Rifle"
          onChange={onSelectRifle}
          value={rifle.id}
        />
        {!hasLoads && <UnfitLoad rifleId={rifle.id} />}
        {hasLoads ? (
          <ChoiceRow
            choices={loads.map((load) => ({ value: load.id, label: nameAmong(loads, load) }))}
            label="Load"
            onChange={onSelectLoad}
            value=""
          />
        ) : (
          <Text style={textStyles.cardBody}>
            A rifle can have any number of separate load profiles. Add one before calculating so the
            projectile, working G7 BC and measured muzzle velocity are traceable to this setup.
          </Text>
        )}
        {loads.map((load) => (
          <ChargeNotice document={document} item={load} key={load.id} kind="load" name={load.name} />
        ))}
        <Button
          label={hasLoads ? 'CREATE ANOTHER LOAD' : 'CREATE LOAD PROFILE'}
          onPress={onCreateLoad}
          variant={notice || hasLoads ? 'secondary' : 'primary'}
        />
      </Section>
    </>
  );
}

const choiceOf = ({ id, name }: { id: string; name: string }) => ({ value: id, label: name });

function Hero({ title, text }: { title: string; text: string }) {
  return (
    <View style={styles.heroPanel}>
      <Text style={textStyles.eyebrow}>ACTIVE RIFLE SETUP</Text>
      <Title accessibilityRole="header" style={styles.heroTitle}>
        {title}
      </Title>
      <Text style={styles.heroSub}>{text}</Text>
    </View>
  );
}
