import { Button } from '../../ui/Button';
import { pinnedRifle, settleForRifle } from '../forms/barrel-of-load';
import type { LoadForm } from '../forms/load-form';
import { loadSaving } from '../forms/load-saving';
import { linkedName } from '../names/former-records';
import { nameAmong } from '../names/name-among';
import type { LoadProfile } from '../record-types';
import { BegunRecords } from './BegunRecords';
import type { RecordScreenProps } from './record-screen';
import type { RecordForm } from './use-record-form';

interface BegunLoadsProps extends Pick<RecordScreenProps, 'dialogs' | 'document'> {
  recordForm: RecordForm<LoadForm, LoadProfile>;
}

/**
 * New loads that were begun wait here, also those of a rifle that was deleted for good. Whoever has typed one for the wrong rifle
 * takes it along to this one.
 */
export function BegunLoads({ dialogs, document, recordForm }: BegunLoadsProps) {
  const { draft, takeAlong } = recordForm;
  const rifle = pinnedRifle(draft.form, document);
  return (
    <BegunRecords
      purposeOf={({ form }) => ` for ${linkedName(document, 'rifle', form.rifleId)}`}
      recordForm={recordForm}
      saving={loadSaving}
      waysOf={(begun, name) =>
        rifle &&
        rifle.id !== begun.form.rifleId && (
          <Button
            label={`USE ${name ? name.toUpperCase() : 'ITS ENTRIES'} FOR ${nameAmong('rifle', rifle, document).toUpperCase()}`}
            onPress={() =>
              settleForRifle(begun, rifle, { dialogs, settings: document.settings }, (form) =>
                takeAlong(form, begun),
              )
            }
            variant="secondary"
          />
        )
      }
    />
  );
}
