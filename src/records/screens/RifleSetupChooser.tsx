import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { FieldLabel } from '../../ui/FieldLabel';
import { usePaneShown } from '../../ui/PersistentRecordPane';
import { textStyles } from '../../ui/styles/text';
import type { RiflePartRole } from '../forms/rifle-parts';
import type { CatalogReferences } from '../record-types';
import { ChoiceButton } from './ChoiceButton';
import { FormIntro } from './FormIntro';
import { recordStyles } from './styles';

export const rifleSetupRoleLabels: Readonly<Record<RiflePartRole, string>> = {
  rifle: 'Rifle',
  cartridge: 'Chambering',
  scope: 'Scope',
  barrel: 'Barrel',
  mount: 'Mount',
  ring: 'Rings',
  base: 'Base',
  reticle: 'Reticle',
  turret: 'Turret',
};

const OPTIONAL_ROLES = ['barrel', 'mount', 'ring', 'base', 'reticle', 'turret'] as const;

interface SelectedRiflePart {
  role: RiflePartRole;
  label: string;
  name: string;
}

/** The published parts of a setup in the order in which they are listed. */
export function selectedRifleSetupParts(references: CatalogReferences): SelectedRiflePart[] {
  return (Object.keys(rifleSetupRoleLabels) as RiflePartRole[])
    .map((role) => ({
      role,
      label: rifleSetupRoleLabels[role],
      name: references[role]?.canonicalName.trim() ?? '',
    }))
    .filter(({ name }) => name);
}

interface RifleSetupChooserProps {
  catalogReferences: CatalogReferences;
  /** Parts of the user's own. */
  personalAttachments?: readonly { role: string; name: string }[];
  editing?: boolean;
  /** A field among the details is asked for, or holds what was entered. */
  showsDetails?: boolean;
  onChooseCatalog: (role: RiflePartRole) => void;
  onCreateManual: () => void;
  onRemovePart: (role: RiflePartRole) => void;
  /** The fields of the setup, shown once a way to start was chosen. */
  children: ReactNode;
  /** What stands beneath them: nobody needs it before, and the owner's rifles are nearer. */
  ending?: ReactNode;
}

/** The two ways to begin a rifle: from the catalogue or by hand. */
export default function RifleSetupChooser({
  catalogReferences,
  personalAttachments = [],
  editing = false,
  showsDetails = false,
  onChooseCatalog,
  onCreateManual,
  onRemovePart,
  children,
  ending,
}: RifleSetupChooserProps) {
  const parts = selectedRifleSetupParts(catalogReferences);
  const hasRifle = parts.some(({ role }) => role === 'rifle');
  const [isStarted, setStarted] = useState(false);
  const [showsOptional, setShowsOptional] = useState(false);
  const isOnScreen = usePaneShown();
  const areDetailsNeeded = editing || hasRifle || showsDetails;
  // Once shown the details stay, also when the form is emptied for the next rifle. Who comes back later looks for the rifles
  // beneath.
  if (isStarted !== areDetailsNeeded && (areDetailsNeeded || !isOnScreen)) setStarted(areDetailsNeeded);

  function choose(role: RiflePartRole) {
    setStarted(true);
    onChooseCatalog(role);
  }

  function startManual() {
    setStarted(true);
    onCreateManual();
  }

  /** Whoever edits a rifle has chosen already. */
  const hintOf = (hint: string) => (editing ? undefined : hint);

  const partButton = (role: RiflePartRole, name = rifleSetupRoleLabels[role].toUpperCase()) => (
    <ChoiceButton
      key={role}
      label={`${catalogReferences[role] ? 'CHANGE' : 'CHOOSE'} ${name}`}
      onPress={() => choose(role)}
      tone="quiet"
    />
  );

  return (
    <View style={recordStyles.stack}>
      <FormIntro
        isStored={editing}
        text="Start from a published rifle when available, or enter your own measured setup. Published facts are copied to this profile and remain editable offline."
      />
      <ChoiceButton
        hint={hintOf('Search the published catalog and review facts before applying them')}
        label={hasRifle ? 'CHANGE PUBLISHED RIFLE' : 'CHOOSE A PUBLISHED RIFLE'}
        onPress={() => choose('rifle')}
        tone={editing ? 'quiet' : 'primary'}
      />
      <ChoiceButton
        hint={hintOf('Enter the details measured from your own rifle')}
        label={editing ? 'CONTINUE EDITING MANUALLY' : 'CREATE THIS RIFLE MANUALLY'}
        onPress={startManual}
        tone={editing ? 'quiet' : 'secondary'}
      />
      {parts.length > 0 && (
        <View aria-label="Selected published setup parts" style={recordStyles.partSummary}>
          <FieldLabel text="PUBLISHED PARTS SELECTED" />
          {parts.map(({ role, label, name }) => (
            <View key={role} style={recordStyles.partRow}>
              <Text style={[textStyles.cardBody, recordStyles.partName]}>
                {label}: <Text style={recordStyles.bold}>{name}</Text>
              </Text>
              <Button
                accessibilityLabel={`Remove published ${label.toLowerCase()}`}
                compact
                label="REMOVE"
                onPress={() => onRemovePart(role)}
                variant="ghost"
              />
            </View>
          ))}
        </View>
      )}
      {isStarted && (
        <>
          <View style={recordStyles.sectionDivider} />
          <Text style={textStyles.cardTitle}>SETUP DETAILS</Text>
          {children}
          <View style={recordStyles.headingRow}>
            <Text style={textStyles.cardTitle}>PARTS AND ACCESSORIES</Text>
            <Text style={textStyles.smallMuted}>Optional</Text>
          </View>
          {partButton('cartridge', 'PUBLISHED CHAMBERING')}
          {partButton('scope', 'PUBLISHED SCOPE')}
          <ChoiceButton
            hint="Barrel, mount, rings, base, reticle, or turret"
            label={showsOptional ? 'HIDE MORE OPTIONAL PARTS' : 'ADD MORE OPTIONAL PARTS'}
            onPress={() => setShowsOptional(!showsOptional)}
            tone="quiet"
          />
          {showsOptional && OPTIONAL_ROLES.map((role) => partButton(role))}
          {personalAttachments.length > 0 && (
            <Text style={textStyles.smallMuted}>
              My attached parts:{' '}
              {personalAttachments.map(({ role, name }) => `${role} — ${name}`).join(' · ')}
            </Text>
          )}
          {ending}
        </>
      )}
    </View>
  );
}
