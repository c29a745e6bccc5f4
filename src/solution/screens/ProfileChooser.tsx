import { type RefObject, useRef, useState } from 'react';
import { Modal, Platform, Pressable, Text, View } from 'react-native';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { Button } from '../../ui/Button';
import { disclosureStyles } from '../../ui/DisclosureCard';
import { FormPage } from '../../ui/form/FormPage';
import { useShownWhole } from '../../ui/form/use-shown-whole';
import { cardStyles } from '../../ui/styles/card';
import { fieldStyles } from '../../ui/styles/field';
import { textStyles } from '../../ui/styles/text';
import { solutionTabStyles as styles } from './styles';

export interface ProfileChoice {
  rifles: readonly RifleProfile[];
  /** Those that may be fired in their own rifle. */
  loads: readonly LoadProfile[];
  activeRifleId: string;
  activeLoadId: string;
  onSelectRifle: (rifleId: string) => void;
  onSelectLoad: (loadId: string) => void;
  onCreateRifle: () => void;
  onCreateLoad: (rifleId: string) => void;
}

/** The browser's modal takes Escape and the focus only after its own animation, so its style slides instead. */
const animationType = Platform.OS === 'web' ? 'none' : 'slide';

/** First the rifle, then one of its loads: only the load decides, so looking at another rifle changes nothing. */
export function ProfileChooser({
  rifles,
  loads,
  activeRifleId,
  activeLoadId,
  onSelectRifle,
  onSelectLoad,
  onCreateRifle,
  onCreateLoad,
  onClose,
}: ProfileChoice & { onClose: () => void }) {
  const [chosenId, setChosenId] = useState(activeRifleId);
  const byId = (wanted: string) => rifles.find(({ id }) => id === wanted);
  const rifle = byId(chosenId) ?? byId(activeRifleId) ?? rifles[0];
  const choices = useRef<View>(null);

  /** Whoever taps a rifle and closes has changed nothing, and must not believe that he has. */
  function markOf(id: string): string | undefined {
    if (id === activeRifleId) return rifle?.id === id ? 'SELECTED RIFLE' : 'STILL IN USE';
    if (id !== rifle?.id) return undefined;
    return `NOW CHOOSE ITS LOAD BELOW${byId(activeRifleId) ? `. CLOSE KEEPS ${byId(activeRifleId)?.name.toUpperCase()}` : ''}`;
  }

  function chooseLoad(rifleId: string, loadId: string) {
    if (rifleId !== activeRifleId) onSelectRifle(rifleId);
    onSelectLoad(loadId);
    onClose();
  }

  return (
    <Modal accessibilityLabel="Choose rifle and load" animationType={animationType} onRequestClose={onClose}>
      <View style={styles.chooser}>
        <View style={styles.chooserHeader}>
          <View style={disclosureStyles.disclosureCopy}>
            <Text style={textStyles.eyebrow}>FIRING CONTEXT</Text>
            <Text accessibilityRole="header" style={styles.chooserTitle}>
              Choose rifle and load
            </Text>
          </View>
          <Button label="CLOSE" onPress={onClose} variant="ghost" />
        </View>
        <FormPage>
          <View ref={choices} style={styles.chooserStep}>
            <Text accessibilityRole="header" style={styles.chooserStepTitle}>
              1 · RIFLE
            </Text>
            {rifles.map(({ id, name, caliber, make, model }) => (
              <Choice
                detail={joined(caliber, `${make} ${model}`)}
                key={id}
                isChosen={id === rifle?.id}
                mark={markOf(id)}
                name={name}
                onPress={() => setChosenId(id)}
              />
            ))}
            <Button
              label="+ CREATE RIFLE"
              onPress={() => {
                onClose();
                onCreateRifle();
              }}
              variant="ghost"
            />
          </View>
          {rifle && (
            <LoadChoices
              activeLoadId={rifle.id === activeRifleId ? activeLoadId : undefined}
              below={choices}
              loads={loads.filter(({ rifleId }) => rifleId === rifle.id)}
              onChoose={(loadId) => chooseLoad(rifle.id, loadId)}
              onCreate={() => {
                onClose();
                onCreateLoad(rifle.id);
              }}
              rifle={rifle}
            />
          )}
        </FormPage>
      </View>
    </Modal>
  );
}

interface LoadChoicesProps {
  rifle: RifleProfile;
  /** The rifle's. */
  loads: readonly LoadProfile[];
  /** Undefined while another rifle is the active one. */
  activeLoadId: string | undefined;
  /** The choice that this one follows. */
  below: RefObject<View | null>;
  onChoose: (loadId: string) => void;
  onCreate: () => void;
}

/** Whoever has many rifles finds the loads of the chosen one beneath them, without having to look for them. */
function LoadChoices({ rifle, loads, activeLoadId, below, onChoose, onCreate }: LoadChoicesProps) {
  const step = useShownWhole(rifle.id, below);
  return (
    <View ref={step} style={styles.chooserStep}>
      <Text accessibilityRole="header" style={styles.chooserStepTitle}>
        2 · LOAD FOR {rifle.name.toUpperCase()}
      </Text>
      {loads.map(({ id, name, cartridge, bulletWeightGrains, bullet }) => (
        <Choice
          detail={joined(cartridge, `${bulletWeightGrains} gr ${bullet}`)}
          key={id}
          isChosen={id === activeLoadId}
          mark={id === activeLoadId ? 'ACTIVE PAIR' : undefined}
          name={name}
          onPress={() => onChoose(id)}
        />
      ))}
      {loads.length === 0 && <Text style={textStyles.cardBody}>This rifle has no load profile yet.</Text>}
      <Button label="+ CREATE LOAD FOR THIS RIFLE" onPress={onCreate} variant="ghost" />
    </View>
  );
}

const joined = (...parts: string[]) =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(' · ');

interface ChoiceProps {
  name: string;
  detail: string;
  isChosen: boolean;
  /** What the choice is at present. */
  mark?: string;
  onPress: () => void;
}

function Choice({ name, detail, isChosen, mark, onPress }: ChoiceProps) {
  return (
    <Pressable
      accessibilityRole="button"
      aria-selected={isChosen}
      onPress={onPress}
      style={({ pressed }) => [
        cardStyles.recordCard,
        styles.chooserChoice,
        isChosen && cardStyles.recordCardActive,
        pressed && fieldStyles.dropdownPressed,
      ]}
    >
      <Text style={textStyles.cardTitle}>{name}</Text>
      <Text style={textStyles.cardBody}>{detail}</Text>
      {mark !== undefined && <Text style={styles.chooserMark}>{mark}</Text>}
    </Pressable>
  );
}
