import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { ProvenanceBadge } from '../../ui/ProvenanceBadge';
import { Section } from '../../ui/Section';
import { styles } from '../../ui/styles';
import { useEvent } from '../../ui/use-event';
import { activeLoad, activeRifle } from '../active-pair';
import { CATALOG_CATEGORY_BY_ROLE } from '../catalog/categories';
import type { ChronographSession } from '../chronograph-session';
import {
  emptyLoadForm,
  enterLoadText,
  LOAD_NAME_FIELD,
  LOAD_VALUE_FIELDS,
  type LoadField,
  loadFormOf,
  selectProjectile,
  valuedLoadOf,
} from '../forms/load-form';
import { bindUnownedLoadDraft, loadSaving, pinnedRifle } from '../forms/load-saving';
import { NOTES_FIELD } from '../forms/record-form';
import { CatalogPicker } from '../pickers/CatalogPicker';
import { resolveLoadProfileProvenance } from '../provenance';
import type { LoadProfile } from '../record-types';
import { FieldColumns } from './FieldColumns';
import { LoadProvenanceSummary } from './LoadProvenanceSummary';
import { ProfileCard } from './ProfileCard';
import { PublishedG7 } from './PublishedG7';
import { RecordField } from './RecordField';
import type { RecordScreenProps } from './record-screen';
import { SaveOutcome } from './SaveOutcome';
import { recordStyles } from './styles';
import { useRecordForm } from './use-record-form';

/** The active rifle's loads, and the form that creates or edits one. */
export function LoadRecords(screen: RecordScreenProps) {
  const { document, catalogClient } = screen;
  const rifle = activeRifle(document);
  const recordForm = useRecordForm('load', loadSaving, () => emptyLoadForm(rifle), screen);
  const { draft, change, take } = recordForm;
  const { form, isStored } = draft;
  const [isPicking, setPicking] = useState(false);

  const rifleId = bindUnownedLoadDraft(form.rifleId, rifle?.id ?? '');
  if (rifleId !== form.rifleId) change({ ...form, rifleId });

  const enterText = (text: string, key: LoadField['key']) => take(enterLoadText(form, key, text));
  const activate = useEvent((load: LoadProfile) =>
    screen.updateData((current) => ({ ...current, activeLoadId: load.id })),
  );
  const edit = useEvent((load: LoadProfile) => recordForm.edit(loadFormOf(load), load.id));

  if (!rifle) return <Empty text="Create or select a rifle before adding a load profile." />;

  const provenance = resolveLoadProfileProvenance(valuedLoadOf(draft), document.chronographSessions);
  const references = Object.entries(form.catalogReferences);
  return (
    <View style={recordStyles.page}>
      <LoadCards
        activeLoadId={activeLoad(document)?.id}
        loads={document.loads}
        onEdit={edit}
        onUse={activate}
        rifleId={rifle.id}
        sessions={document.chronographSessions}
      />

      <Section
        accent="orange"
        anchorRef={recordForm.section}
        eyebrow={isStored ? 'EDIT LOAD' : 'NEW LOAD'}
        title={isStored ? 'Update ballistic profile' : 'Create a load profile'}
      >
        <SaveOutcome anotherLabel="CREATE ANOTHER LOAD" recordForm={recordForm} />
        <Text style={styles.cardBody}>
          The cartridge is inherited from the selected rifle so an incompatible load cannot be activated.
          Choose a projectile from the server or enter custom component values.
        </Text>
        {rifleId !== rifle.id && (
          <Text aria-live="polite" style={recordStyles.warning}>
            Retained draft: {pinnedRifle(form, document)?.name ?? 'unavailable rifle'}. Re-select it before
            saving; these values will not be applied to {rifle.name}.
          </Text>
        )}
        <Button compact label="SELECT PROJECTILE" onPress={() => setPicking(true)} variant="secondary" />
        <RecordField field={LOAD_NAME_FIELD} form={form} onEnter={enterText} />
        <FieldColumns
          below={({ provenance: member }: LoadField) =>
            member && <ProvenanceBadge provenance={provenance[member]} />
          }
          fields={LOAD_VALUE_FIELDS}
          form={form}
          onEnter={enterText}
        >
          <View style={[styles.lockedField, styles.col]}>
            <Text style={styles.fieldLabel}>CARTRIDGE / CHAMBERING</Text>
            <Text style={styles.lockedFieldValue}>{rifle.caliber || 'Not recorded'}</Text>
            <Text style={styles.smallMuted}>Inherited from {rifle.name}</Text>
          </View>
        </FieldColumns>
        <PublishedG7 form={form} onChange={change} />
        {form.publishedBc !== '' && (
          <Button
            compact
            label="RESET WORKING BC TO PUBLISHED"
            onPress={() => change({ ...form, bc: form.publishedBc })}
            variant="ghost"
          />
        )}
        {references.length > 0 && (
          <Text style={styles.smallMuted}>
            Catalog snapshots:{' '}
            {references.map(([role, { canonicalName }]) => `${role} — ${canonicalName}`).join(' · ')}
          </Text>
        )}
        <RecordField field={NOTES_FIELD} form={form} onEnter={recordForm.enter} />
        <Button label={isStored ? 'SAVE CHANGES' : 'ADD LOAD'} onPress={recordForm.save} />
        {isStored && <Button label="CANCEL" onPress={recordForm.startNew} variant="ghost" />}
      </Section>

      <CatalogPicker
        category={CATALOG_CATEGORY_BY_ROLE.projectile}
        client={catalogClient}
        onDismiss={() => setPicking(false)}
        onSelect={(reply) => {
          take(selectProjectile(form, reply));
          setPicking(false);
        }}
        title="Select projectile"
        visible={isPicking}
      />
    </View>
  );
}

interface LoadCardsProps {
  loads: readonly LoadProfile[];
  rifleId: string;
  activeLoadId: string | undefined;
  sessions: readonly ChronographSession[];
  onUse: (load: LoadProfile) => void;
  onEdit: (load: LoadProfile) => void;
}

const LoadCards = memo(function LoadCards(props: LoadCardsProps) {
  const { loads, rifleId, activeLoadId, sessions, onUse, onEdit } = props;
  const own = loads.filter((load) => load.rifleId === rifleId && isPersonalItemVisible(load));
  if (own.length === 0) return <Empty text="No load is attached to this rifle yet." />;
  return own.map((load) => (
    <ProfileCard
      isActive={load.id === activeLoadId}
      key={load.id}
      name={load.name}
      onEdit={() => onEdit(load)}
      onUse={() => onUse(load)}
      useLabel="USE LOAD"
    >
      <Text style={styles.cardBody}>
        {load.bulletWeightGrains} gr {load.bullet} | {load.muzzleVelocityFps} fps | G7 {load.bcG7.toFixed(3)}
      </Text>
      <Text style={styles.cardBody}>
        {load.powderChargeGrains} gr {load.powder} | {load.primer} | {load.brass}
      </Text>
      <LoadProvenanceSummary load={load} sessions={sessions} />
      <AcceptedRecipe load={load} />
    </ProfileCard>
  ));
});

const RECIPE_LENGTHS = ['coal', 'cbto', 'jump'] as const;

/** The recipe that load development accepted. */
function AcceptedRecipe({ load }: { load: LoadProfile }) {
  const recipe = load.acceptedLoadProvenance?.recipe;
  if (!recipe) return null;
  const lengths = RECIPE_LENGTHS.map((key) => {
    const length = recipe[key];
    return `${key.toUpperCase()} ${length ? `${length.enteredText} ${length.unit}` : 'not recorded'}`;
  });
  return (
    <Text style={styles.smallMuted}>
      ACCEPTED TEST RECIPE · {lengths.join(' · ')}. Original fixed-recipe facts remain retained with the
      accepted load.
    </Text>
  );
}
