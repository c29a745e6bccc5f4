/*
 * Runs the page where rifles are created, edited and put into use. One draft from useRecordForm
 * takes in what is typed, what is picked from the catalog and which own parts are attached; the
 * cards beneath load a saved rifle into it or make one active. pickerRole governs both catalog
 * dialogs: it names the part being chosen, and null closes them. The catalog detail of the scope
 * is kept beside the draft, because the picker for reticles and turrets needs it.
 */
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { AskedField } from '../../ui/form/AskedField';
import { Form } from '../../ui/form/Form';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import { activeLoad, withRifle } from '../active-pair';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { CATALOG_CATEGORY_BY_ROLE } from '../catalog/categories';
import { assumesTwistDirection } from '../forms/base-rifle';
import {
  emptyRifleForm,
  RIFLE_NAME,
  RIFLE_NOTES,
  RIFLE_SETUP,
  SCOPE,
  TWIST_DIRECTION,
} from '../forms/rifle-form';
import {
  CHOSEN_PARTS,
  type PersonalPartRole,
  type RiflePartRole,
  removeRiflePart,
  selectRiflePart,
} from '../forms/rifle-parts';
import { rifleSaving } from '../forms/rifle-saving';
import { returnToManualScope, withOwnClick } from '../forms/rifle-scope';
import { CatalogPicker } from '../pickers/CatalogPicker';
import { ScopeRelatedCatalogPicker } from '../pickers/ScopeRelatedCatalogPicker';
import { importedWhen } from '../profiles/profile-copy';
import type { RifleProfile } from '../record-types';
import { scopeAdjustmentBasisLabel } from '../rifle/scope-click';
import { BegunRecords } from './BegunRecords';
import { CartridgeAnswer } from './CartridgeAnswer';
import { ChargeNotice } from './ChargeNotice';
import { ClickBasis } from './ClickBasis';
import { MissingNote } from './MissingNote';
import { PersonalParts } from './PersonalParts';
import { ProfileCard } from './ProfileCard';
import RifleSetupChooser from './RifleSetupChooser';
import type { RecordScreenProps } from './record-screen';
import { SaveOutcome } from './SaveOutcome';
import { recordStyles } from './styles';
import { useRecordForm } from './use-record-form';
import { WornBarrel } from './WornBarrel';

/**
 * The row offers the second source only while the form has it already. From there one can leave
 * the catalog scope, but not switch to it: that takes the picker.
 */
const SCOPE_SOURCES = [
  { value: 'manual', label: 'MANUAL SCOPE' },
  { value: 'catalog', label: 'SELECTED DATABASE SCOPE' },
] as const;

/** The fields that say which part it is. */
const NAMED_BY: Partial<Record<RiflePartRole, ('make' | 'model' | 'caliber' | 'scope')[]>> = {
  rifle: ['make', 'model'],
  cartridge: ['caliber'],
  scope: ['scope'],
};

/** The user's rifles, and the form that creates or edits one. */
export function RifleRecords(screen: RecordScreenProps) {
  const { document, catalogClient } = screen;
  const { angularUnit } = document.settings;
  const recordForm = useRecordForm(rifleSaving, screen, { emptyForm: () => emptyRifleForm(angularUnit) });
  const { change } = recordForm;
  const { guide } = recordForm.form;
  // Opens the details of the setup together with isChanged, so a field that the guide asks for can
  // show in an untouched form too.
  const isFieldWanted = useStore(guide, ({ wanted }) => wanted !== null);
  const { form, isStored } = recordForm.draft;
  // The rifle as saved, not as typed. It is undefined while no saved rifle has the draft's id, and
  // the worn barrel and the question about newly mounted parts are left out then.
  const stored = document.rifles.find(({ id }) => id === recordForm.draft.recordId);
  const isUntouched = !isStored && !recordForm.isChanged;
  // An untouched new form follows the angular unit of the settings by being replaced with a fresh
  // one; whatever was typed or stored is left alone. This runs while rendering, so the comparison
  // has to end it: emptyRifleForm must put the given unit into manualClickUnit, or it would go on
  // without end.
  if (isUntouched && form.manualClickUnit !== angularUnit) recordForm.followUse(emptyRifleForm(angularUnit));
  const [pickerRole, setPickerRole] = useState<RiflePartRole | null>(null);
  // Shared by the role row in PersonalParts and by chooseOwnPart, which sets it when somebody
  // leaves the catalog for a part of their own.
  const [partRole, setPartRole] = useState<PersonalPartRole>('scope');
  const [scopeReply, setScopeReply] = useState<CatalogItemDetailReply | null>(null);
  const closePicker = () => setPickerRole(null);
  // Decides which of the two dialogs shows. For 'turret' it is 'turret', and the scope-related
  // picker opens; for 'cartridge' it is null, and the general one does.
  const scopePart = pickerRole === 'reticle' || pickerRole === 'turret' ? pickerRole : null;
  // Without a catalog scope this is undefined. It then equals the key of a missing reply as well,
  // but scopeDetail is still undefined, since there is no detail to take.
  const scopeKey = form.catalogReferences.scope?.researchKey;
  // A reply that belongs to a rifle opened before is of no use to this one.
  const scopeDetail = scopeReply?.detail.item.key === scopeKey ? scopeReply?.detail : undefined;

  // A failed read is passed over in silence, and openPicker tries again when the detail is needed.
  // Because the reply may come after another rifle was opened, it is stored as it is and compared
  // with the form's scope key at each render.
  function readScope(researchKey: string | undefined) {
    if (researchKey) catalogClient.getCatalogItemDetail(researchKey).then(setScopeReply, () => {});
  }

  function openPicker(role: RiflePartRole) {
    setPickerRole(role);
    // The read at the start of the edit may have failed for want of a connection.
    if (!scopeDetail && (role === 'reticle' || role === 'turret')) readScope(scopeKey);
  }

  function select(reply: CatalogItemDetailReply) {
    if (!pickerRole) return;
    // The reply for a chosen scope brings its detail along, so the picker for its reticle or
    // turret can open without another read.
    if (pickerRole === 'scope') setScopeReply(reply);
    // For a scope the fields named here are ['scope']; a role that NAMED_BY doesn't list passes an
    // empty array. The last argument is true for a rifle alone.
    recordForm.choose(
      (entries) => selectRiflePart(entries, pickerRole, reply),
      NAMED_BY[pickerRole] ?? [],
      pickerRole === 'rifle',
    );
    closePicker();
  }

  /** Whoever only counts by their own clicks still has the scope. */
  function chooseManualScope() {
    // Without a catalog scope there is nothing to ask, and the own click is taken at once.
    // Otherwise the answer decides, and CANCEL changes nothing. Mind the two shapes: withOwnClick
    // returns what take accepts as it is, while the result of returnToManualScope has to be
    // wrapped as its form.
    if (!form.catalogReferences.scope) {
      recordForm.take(withOwnClick(form));
      return;
    }
    screen.dialogs.show({
      title: 'Is this scope still on the rifle?',
      message: `Your own clicks count from now on. If ${form.scope} is still on, it keeps its name here.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel' },
        { label: 'IT IS STILL ON', onPress: () => recordForm.take(withOwnClick(form)) },
        { label: 'IT IS ANOTHER ONE', onPress: () => recordForm.take({ form: returnToManualScope(form) }) },
      ],
    });
  }

  // Leads from the catalog to the row of own parts with the same role selected. The form is handed
  // to take unchanged, just to bring the status text with it.
  function chooseOwnPart(role: PersonalPartRole) {
    closePicker();
    setPartRole(role);
    recordForm.take({
      form,
      status: `No published ${role} fitment was assumed. Select a saved custom ${role} below or add one in My Workspace.`,
    });
  }

  const bar = recordForm.bar({ label: isStored ? 'SAVE CHANGES' : 'ADD RIFLE' });
  /** Before a way to start was chosen, there is no field yet that could lack anything. */
  const saveOrBegin = () => {
    // As long as the guide doesn't have the name field, the save button leads there instead of
    // saving. That is why the bar's own onPress is replaced below.
    if (guide.has(RIFLE_NAME.key)) bar.save.onPress();
    else guide.goTo(RIFLE_NAME.key);
  };

  // RifleCards is memoized and compares its handlers, so this one and edit must stay the same
  // functions between renders; otherwise each key typed into the form would draw the cards again.
  const activate = useEvent(({ id }: RifleProfile) =>
    screen.documents.update((current) =>
      // Whoever presses ACTIVE gives up no load by that.
      current.activeRifleId === id && activeLoad(current) ? current : withRifle(current, id),
    ),
  );
  const edit = useEvent((rifle: RifleProfile) => {
    recordForm.edit(rifle);
    // Read at once, so the detail is likely at hand when a reticle or turret is to be picked. A
    // rifle without a catalog scope passes undefined, and nothing is asked for.
    readScope(rifle.catalogReferences?.scope?.researchKey);
  });

  return (
    <View style={recordStyles.page}>
      <Form bar={{ ...bar, save: { ...bar.save, onPress: saveOrBegin } }} form={recordForm.form}>
        <Section
          accent="orange"
          eyebrow={isStored ? 'EDIT RIFLE' : 'NEW RIFLE'}
          title={isStored ? 'Update setup' : 'Create a rifle setup'}
        >
          <SaveOutcome
            anotherLabel="CREATE ANOTHER RIFLE"
            next={screen.nextToClicks}
            recordForm={recordForm}
          />
          <BegunRecords recordForm={recordForm} saving={rifleSaving} />
          {stored && screen.sinceMounted?.(stored, recordForm.asked)}
          <RifleSetupChooser
            catalogReferences={form.catalogReferences}
            editing={isStored}
            ending={
              <>
                <PersonalParts
                  document={document}
                  form={form}
                  onChange={recordForm.take}
                  onChooseRole={setPartRole}
                  rifleId={recordForm.draft.recordId}
                  role={partRole}
                />
                {CHOSEN_PARTS.map((part) => (
                  <AskedField field={part} key={part.key} />
                ))}
                <recordForm.Input field={RIFLE_NOTES} />
              </>
            }
            onChooseCatalog={openPicker}
            onCreateManual={() => {
              closePicker();
              guide.goTo(RIFLE_NAME.key);
            }}
            onRemovePart={(role) => recordForm.take(removeRiflePart(form, role))}
            personalAttachments={form.componentAttachments.map(({ role, componentId }) => ({
              role,
              name: document.components.find(({ id }) => id === componentId)?.name ?? 'recorded part',
            }))}
            showsDetails={isFieldWanted || recordForm.isChanged}
          >
            <MissingNote form={recordForm.form} />
            <recordForm.Fields lines={[RIFLE_NAME, RIFLE_SETUP]} />
            <CartridgeAnswer {...screen} rifleId={recordForm.draft.recordId} />
            <recordForm.Input field={TWIST_DIRECTION} />
            {assumesTwistDirection(form) && (
              <Text style={textStyles.smallMuted}>
                Not published for this rifle, so right-hand is assumed. Choose left-hand if yours turns left.
              </Text>
            )}
            {stored && <WornBarrel {...screen} rifle={stored} />}
            <ChoiceRow
              choices={SCOPE_SOURCES.filter(
                ({ value }) => value === 'manual' || value === form.scopeAdjustmentSource,
              )}
              label="Scope adjustment source"
              onChange={(source) => source === 'manual' && chooseManualScope()}
              value={form.scopeAdjustmentSource}
            />
            <ClickBasis form={form} Input={recordForm.Input} onChange={change} />
            <recordForm.Input field={SCOPE} />
          </RifleSetupChooser>
        </Section>
      </Form>

      <RifleCards document={document} onEdit={edit} onUse={activate} />

      <CatalogPicker
        category={CATALOG_CATEGORY_BY_ROLE[pickerRole ?? 'rifle']}
        client={catalogClient}
        onDismiss={closePicker}
        onSelect={select}
        title={`Select ${pickerRole}`}
        visible={pickerRole !== null && scopePart === null}
      />
      <ScopeRelatedCatalogPicker
        category={scopePart ?? 'reticle'}
        client={catalogClient}
        onCreateManual={() => scopePart && chooseOwnPart(scopePart)}
        onDismiss={closePicker}
        onSelect={select}
        scopeDetail={scopeDetail}
        visible={scopePart !== null}
      />
    </View>
  );
}

/** What wasn't measured yet isn't told as 0. */
function setupLine(rifle: RifleProfile): string {
  // A 0 or an empty text is falsy and falls out in the filter. A caliber of "6.5 mm" with 610 and
  // 8 gives "6.5 mm | 610 mm barrel | 1:8 twist"; with 0 for the length, it is "6.5 mm | 1:8
  // twist".
  const { caliber, barrelLengthMm, twistInches } = rifle;
  return [
    caliber,
    barrelLengthMm && `${barrelLengthMm} mm barrel`,
    twistInches && `1:${twistInches} twist`,
    importedWhen(rifle),
  ]
    .filter(Boolean)
    .join(' | ');
}

/**
 * Both callbacks get the whole rifle: editing fills the draft from it, while putting it into use
 * needs only its id.
 */
interface RifleCardsProps {
  document: LocalData;
  onUse: (rifle: RifleProfile) => void;
  onEdit: (rifle: RifleProfile) => void;
}

/**
 * Stands beside a form that renders with each entry, so it is drawn again only for another
 * document or handler. Rifles that were put away are filtered out before FewAtFirst gets the list,
 * so they take up none of its few places.
 */
const RifleCards = memo(function RifleCards({ document, onUse, onEdit }: RifleCardsProps) {
  const { rifles, activeRifleId } = document;
  return (
    <FewAtFirst
      few={5}
      isInUse={({ id }) => id === activeRifleId}
      items={rifles.filter(isPersonalItemVisible)}
    >
      {(rifle) => (
        <ProfileCard
          isActive={rifle.id === activeRifleId}
          key={rifle.id}
          name={rifle.name}
          onEdit={() => onEdit(rifle)}
          onUse={() => onUse(rifle)}
          useLabel="USE RIFLE"
        >
          <Text style={textStyles.cardBody}>{setupLine(rifle)}</Text>
          <Text style={textStyles.cardMeta}>{scopeAdjustmentBasisLabel(rifle)}</Text>
          <ChargeNotice document={document} item={rifle} kind="rifle" />
        </ProfileCard>
      )}
    </FewAtFirst>
  );
});
