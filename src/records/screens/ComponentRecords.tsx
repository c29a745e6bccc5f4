import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { Form } from '../../ui/form/Form';
import { PageIntro } from '../../ui/PageIntro';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { partKind } from '../catalog/categories';
import { formatCatalogValue, isClickOfRifle, specificationName } from '../catalog/facts';
import {
  addCatalogComponent,
  COMPONENT_FIELDS,
  componentSaving,
  emptyComponentForm,
  PART_TYPE,
  PART_TYPES,
} from '../forms/component-form';
import { keptByUsers } from '../parts/part-users';
import { CatalogPicker } from '../pickers/CatalogPicker';
import { onlyOfCopy } from '../profiles/of-copy';
import type { ComponentRecord } from '../record-types';
import { componentValueOriginPresentation } from '../velocity/provenance';
import { BegunRecords } from './BegunRecords';
import { ChargeNotice } from './ChargeNotice';
import { PartsPutAway } from './PartsPutAway';
import type { RecordScreenProps } from './record-screen';
import { SaveOutcome } from './SaveOutcome';
import { recordStyles } from './styles';
import { useRecordForm } from './use-record-form';

/** The user's own parts, from the catalogue or entered by hand, for use across rifles and loads. */
export function ComponentRecords(screen: RecordScreenProps) {
  const { document, catalogClient, dialogs } = screen;
  const recordForm = useRecordForm(componentSaving, screen, { emptyForm: emptyComponentForm });
  const { form, isStored, outcome, record } = recordForm.draft;
  const kept = record && keptByUsers(document, record.id);
  const [isPicking, setPicking] = useState(false);
  const catalogCategory = PART_TYPES.find(({ value }) => value === form.categoryCode)?.catalogCategory;
  const edit = useEvent((part: ComponentRecord) => recordForm.edit(part));

  function addFromCatalog(reply: CatalogItemDetailReply) {
    const name = reply.detail.item.canonicalName;
    if (!name.trim()) {
      dialogs.show({
        title: 'Catalog part not added',
        message: 'The catalog has no name for this item. Close the catalog and enter it as a custom part.',
      });
      return;
    }
    if (!screen.documents.commit(addCatalogComponent(form.categoryCode, reply))) return;
    setPicking(false);
    dialogs.show({
      title: 'Catalog part added',
      message: `${name} was copied into your personal component library. You can edit your own component record without changing the catalog.`,
    });
  }

  return (
    <View style={recordStyles.page}>
      <PageIntro
        body="Browse the published catalog while connected, or create a reusable custom part. A selected item is copied to your phone and remains usable offline. Primers, powder and brass remain supported as custom categories while the catalog grows."
        eyebrow="MY COMPONENT LIBRARY"
        title="Catalog or custom parts"
      />
      <PartsPutAway {...screen} />
      <Form
        bar={recordForm.bar({
          label: isStored ? 'SAVE COMPONENT' : 'ADD CUSTOM COMPONENT',
          disabled: outcome?.saved,
        })}
        form={recordForm.form}
      >
        <Section
          accent="orange"
          eyebrow={isStored ? 'EDIT CUSTOM PART' : 'ADD CUSTOM PART'}
          title="Manual component"
        >
          <SaveOutcome anotherLabel="CREATE ANOTHER PART" recordForm={recordForm} />
          <BegunRecords recordForm={recordForm} saving={componentSaving} />
          <Text style={textStyles.cardBody}>
            Use this for any component absent from the catalog, including primer, powder and brass. Add the
            fields you need now; the record remains expandable later.
          </Text>
          <recordForm.Input field={PART_TYPE} />
          {catalogCategory && (
            <Button
              label="BROWSE SERVER CATALOG (ONLINE)"
              onPress={() => setPicking(true)}
              variant="secondary"
            />
          )}
          {form.categoryCode !== '' && !catalogCategory && (
            <Text style={textStyles.smallMuted}>
              This category has no published catalog data yet. Add it manually and reuse it across loads.
            </Text>
          )}
          {kept && <Text style={textStyles.cardBody}>{kept}</Text>}
          <recordForm.Fields lines={COMPONENT_FIELDS} />
        </Section>
      </Form>
      <ComponentCards document={document} onEdit={edit} />

      {catalogCategory && (
        <CatalogPicker
          category={catalogCategory}
          client={catalogClient}
          onDismiss={() => setPicking(false)}
          onSelect={addFromCatalog}
          title={`Select ${form.categoryCode}`}
          visible={isPicking}
        />
      )}
    </View>
  );
}

interface ComponentCardsProps {
  document: LocalData;
  onEdit: (component: ComponentRecord) => void;
}

const ComponentCards = memo(function ComponentCards({ document, onEdit }: ComponentCardsProps) {
  const active = document.components.filter(({ archivedAt }) => !archivedAt);
  if (active.length === 0) {
    return <Empty text="No personal parts yet. Add a catalog item or create a custom component." />;
  }
  return (
    <FewAtFirst items={active}>
      {(component) => (
        <ComponentCard
          component={component}
          document={document}
          key={component.id}
          onEdit={() => onEdit(component)}
        />
      )}
    </FewAtFirst>
  );
});

interface ComponentCardProps {
  component: ComponentRecord;
  document: LocalData;
  onEdit: () => void;
}

function ComponentCard({ component, document, onEdit }: ComponentCardProps) {
  const { categoryCode, name, manufacturer, model, partNumber, notes, values, catalogReference } = component;
  const identity = [manufacturer, model, partNumber].filter(Boolean).join(' | ') || 'Custom entry';
  const source = catalogReference
    ? `Catalog snapshot: ${catalogReference.canonicalName} · revision ${catalogReference.catalogRevision || 'recorded'}`
    : 'User-entered component';
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{name}</Text>
      <Text style={textStyles.cardMeta}>
        {partKind(categoryCode).toUpperCase()} | {identity}
      </Text>
      <Text style={textStyles.smallMuted}>
        {[source, onlyOfCopy(component.id, document)].filter(Boolean).join(' · ')}
      </Text>
      {values.map((specification, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part may publish one field several times
        <View key={index} style={recordStyles.componentValueRow}>
          <Text style={[textStyles.cardBody, recordStyles.componentValue]}>
            {specificationName(specification)}: {formatCatalogValue(specification.value)}
            {specification.unit ? ` ${specification.unit}` : ''}
          </Text>
          <Text style={recordStyles.componentValueOrigin}>
            {componentValueOriginPresentation(
              isClickOfRifle(specification) ? 'user_entered' : specification.origin,
            )}
          </Text>
        </View>
      ))}
      {notes !== '' && <Text style={textStyles.cardBody}>{notes}</Text>}
      <ChargeNotice document={document} item={component} kind="component" />
      <Button label="EDIT" onPress={onEdit} variant="ghost" />
    </View>
  );
}
