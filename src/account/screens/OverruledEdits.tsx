import { View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { isUnsent, type UnsentEdits, withoutOverruled } from '../../document/join/overruled-edits';
import { createFormRequests, hasForm } from '../../records/form-requests';
import { overruledText } from '../../records/replaced-values';
import { Button, buttonStyles } from '../../ui/Button';
import { TopNotice } from '../../ui/TopNotice';

/** Which value gave way to another phone's: over every page, one record at a time, until it has been read. */
export function OverruledEdits() {
  const { documents } = useCore();
  const edit = useDocument(({ overruledEdits }) => overruledEdits[0]);
  const sentence = useDocument((document) => (edit === undefined ? '' : overruledText(document, edit)));
  if (edit === undefined) return null;
  return (
    <TopNotice text={sentence}>
      <View style={buttonStyles.buttonRow}>
        {isUnsent(edit) && <LookAt {...edit} />}
        <Button
          label="I HAVE READ THIS"
          onPress={() => documents.update((current) => withoutOverruled(current, edit), false)}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
    </TopNotice>
  );
}

/** A single record opens itself; several, or one that was put away, are all found in the cabinet. */
function LookAt({ unsent, development }: UnsentEdits) {
  const { navigation } = useCore();
  const { open } = useSubject(createFormRequests);
  function look() {
    const [first, ...others] = unsent;
    if (!first) return navigation.goTo({ tab: 'development' });
    const { kind, id, did } = first;
    const isInUse = did === 'added' || did === 'changed' || did === 'restored';
    if (others.length === 0 && isInUse && hasForm(kind)) open({ kind, id });
    else navigation.goTo({ tab: 'records', recordTab: 'cabinet' });
  }
  // Range days and settings have pages of their own.
  if (unsent.length === 0 && !development) return null;
  return <Button label="LOOK AT IT" onPress={look} style={buttonStyles.buttonGrow} />;
}
