/*
 * Compares the rifle that a load form belongs to with the rifle in use, and offers the ways on
 * where they differ. If they are the same, a new load gets a short confirmation and a stored one
 * nothing. Otherwise one notice is joined from several optional sentences, followed by buttons to
 * give the load away, go on for its own rifle, carry its entries over or start a new one. Changes
 * to the draft go through the functions of recordForm.
 */
import { Text } from 'react-native';
import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { textStyles } from '../../ui/styles/text';
import { activeRifle, withRifle } from '../active-pair';
import { isSurelyFor } from '../cartridges/renamed-cartridge';
import { giveToRifle, isOfFormerBarrel, pinnedRifle, settleForRifle } from '../forms/barrel-of-load';
import type { LoadForm } from '../forms/load-form';
import { loadSaving } from '../forms/load-saving';
import { nameOfForm, seenFrom } from '../forms/record-form';
import { PUT_AWAY } from '../forms/save-record';
import { linkedName } from '../names/former-records';
import { nameAmong } from '../names/name-among';
import type { RifleProfile } from '../record-types';
import type { RecordScreenProps } from './record-screen';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface RifleOfLoadProps extends Pick<RecordScreenProps, 'dialogs' | 'document' | 'documents' | 'restore'> {
  recordForm: RecordForm<LoadForm>;
}

/** What was typed for another rifle can go to the one in use; a stored load without its rifle is given as it is. */
export const canTakeAlong = (
  { draft: { form, isStored }, isChanged }: Pick<RecordForm<LoadForm>, 'draft' | 'isChanged'>,
  document: LocalData,
): boolean =>
  isChanged &&
  activeRifle(document) !== undefined &&
  (!isStored || pinnedRifle(form, document) !== undefined);

/** Says which rifle the load is for, with the ways on where solutions use another one or none. */
export function RifleOfLoad({ recordForm, dialogs, document, documents, restore }: RifleOfLoadProps) {
  const { draft, isChanged, goOn, startFor, take, takeAlong } = recordForm;
  const { form, isStored } = draft;
  const { rifleId } = form;
  const inUse = activeRifle(document);
  const pinned = pinnedRifle(form, document);
  const nameOf = (rifle: RifleProfile) => nameAmong('rifle', rifle, document);
  const name = pinned ? nameOf(pinned) : '';
  const nameInUse = inUse ? nameOf(inUse) : '';
  // Past this block the load belongs to another rifle, or none is in use: inUse?.id is undefined
  // then and equals no id.
  if (rifleId === inUse?.id) {
    const { notes, notesBegin } = form;
    return isStored ? null : (
      <>
        <Text style={[textStyles.cardBody, recordStyles.bold]}>This load is for {name}.</Text>
        {notesBegin !== '' && notes.startsWith(notesBegin) && (
          <Text style={textStyles.cardBody}>
            {`Your notes begin with “${notesBegin}” now, because you wrote them for that.`}
          </Text>
        )}
      </>
    );
  }
  const load = nameOfForm(form, loadSaving);
  const place = pinned && PUT_AWAY[lifecycleOf(pinned).state];
  // seenFrom gives the document as this draft sees it, so its active rifle can be another than the
  // one in use. If that is the load's own rifle, the load counts as open, and the notice and
  // buttons below are worded more quietly.
  const isOpen = activeRifle(seenFrom(draft, loadSaving, document))?.id === rifleId;

  function whose() {
    if (!inUse || !pinned) {
      // name is '' where pinnedRifle found nothing, so the owner is sought among the linked names
      // next, and fixed words stand in last.
      const owner = name || linkedName(document, 'rifle', rifleId) || 'a rifle that was deleted for good';
      return isOpen ? '' : `${load ? `“${load}”` : 'The load that you began'} is for ${owner}.`;
    }
    // With R1 as the load's rifle and R2 in use, an open new load reads "This load is for R1.
    // Solutions go on with R2 until you save it." A stored load, or one of a former barrel, ends
    // after R2.
    return isOpen
      ? `This load is for ${name}. Solutions go on with ${nameInUse}${isStored || isOfFormerBarrel(form, document) ? '' : ' until you save it'}.`
      : `Retained draft: ${name}. Re-select it before saving; these values will not be applied to ${nameInUse}${isChanged ? ' unless you say so' : ''}.`;
  }
  // This chain may end in undefined, false or '' instead of a sentence; filter(Boolean) drops each
  // of these before the notice is joined.
  const begun = inUse && pinned && !isOpen && !isStored && load && `You had begun “${load}”.`;
  const notice = [whose(), place && `${name} is ${place}.`, begun].filter(Boolean).join(' ');

  const ports = { dialogs, settings: document.settings };
  const takeAlongFor = (rifle: RifleProfile) => settleForRifle(draft, rifle, ports, takeAlong);

  /** Nobody else has any use for the load of a rifle that is gone: the stored one itself goes to the next. */
  function give(rifle: RifleProfile) {
    // A load that isn't stored yet goes the same way as with the button for these entries below,
    // only to the rifle chosen here.
    if (isStored) giveToRifle(form, rifle, ports, (next) => take({ form: next }));
    else takeAlongFor(rifle);
  }
  // A new load without its rifle is an orphan only while no rifle is in use, since the buttons for
  // the rifle in use offer a way on otherwise. A stored one is an orphan in both cases, because
  // canTakeAlong refuses it without a pinned rifle.
  const isOrphan = !pinned && (isStored || !inUse);
  // Empty for whatever isn't an orphan, so no button to give it away appears then.
  const heirs = document.rifles.filter(
    (rifle) => isOrphan && isPersonalItemVisible(rifle) && isSurelyFor(rifle.caliber)(form),
  );

  return (
    <>
      {notice !== '' && (
        <Text aria-live="polite" style={recordStyles.warning}>
          {notice}
        </Text>
      )}
      <FewAtFirst few={3} items={heirs}>
        {(rifle) => (
          <Button
            key={rifle.id}
            label={`GIVE IT TO ${nameOf(rifle).toUpperCase()}`}
            onPress={() => give(rifle)}
            variant="secondary"
          />
        )}
      </FewAtFirst>
      {isOrphan && heirs.length === 0 && (
        <Text style={textStyles.cardBody}>
          It can go to another rifle as soon as you have one for {form.cartridge || 'its cartridge'}.
        </Text>
      )}
      {pinned && !isOpen && (
        <Button
          label={`${place ? 'RESTORE' : 'GO ON FOR'} ${name.toUpperCase()}`}
          onPress={() => {
            // The order counts: a rifle that was put away is brought back first, then put into use
            // if there is no other, and only then does the draft go on. With another rifle in use,
            // that one stays in use.
            if (place) {
              restore({ kind: 'rifle', id: rifleId });
              // Where no rifle is in use, whoever goes on for this one means it.
              if (!inUse) documents.update((current) => withRifle(current, rifleId));
            }
            goOn();
          }}
          variant="secondary"
        />
      )}
      {inUse && canTakeAlong(recordForm, document) && (
        <Button
          compact={isOpen}
          label={`USE THESE ENTRIES FOR ${nameInUse.toUpperCase()}`}
          onPress={() => takeAlongFor(inUse)}
          variant={isOpen ? 'ghost' : 'secondary'}
        />
      )}
      {inUse && (
        <Button
          compact={isOpen}
          label={`NEW LOAD FOR ${nameInUse.toUpperCase()}`}
          onPress={() => startFor(inUse.id)}
          variant={isOpen ? 'ghost' : 'secondary'}
        />
      )}
    </>
  );
}
