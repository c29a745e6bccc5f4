import { Text, View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import {
  isUnsent,
  type OverruledEdit,
  type UnsentEdits,
  withoutOverruled,
} from '../../document/join/overruled-edits';
import { createFormRequests, hasForm } from '../../records/form-requests';
import { overruledText } from '../../records/replaced-values';
import { ignoreSecondTap } from '../../shared/second-tap';
import { Button, buttonStyles } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { TopNotice } from '../../ui/TopNotice';
import { mostUrgent } from '../most-urgent';

/** Which value gave way to another phone's: over every page, the most urgent first, until each has been read. */
export function OverruledEdits() {
  const { documents } = useCore();
  const edit = useDocument(mostUrgent);
  const count = useDocument(({ overruledEdits }) => overruledEdits.length);
  const sentence = useDocument((document) => (edit === undefined ? '' : overruledText(document, edit)));
  if (edit === undefined) return null;
  function hasRead(read: OverruledEdit) {
    ignoreSecondTap();
    documents.update((current) => withoutOverruled(current, read), false);
  }
  return (
    <TopNotice text={sentence}>
      {count > 1 && <Text style={textStyles.cardMeta}>1 of {count} to read</Text>}
      <View style={buttonStyles.buttonRow}>
        {isUnsent(edit) && <LookAt {...edit} />}
        <Button
          label="I HAVE READ THIS"
          onPress={() => hasRead(edit)}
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
