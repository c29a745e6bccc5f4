import { useCore, useDocument } from '../../core/core-context';
import { withoutOverruled } from '../../document/join/overruled-edits';
import { overruledText } from '../../records/replaced-values';
import { Button } from '../../ui/Button';
import { TopNotice } from '../../ui/TopNotice';

/** Which value gave way to another phone's: over every page, one record at a time, until it has been read. */
export function OverruledEdits() {
  const { documents } = useCore();
  const edit = useDocument(({ overruledEdits }) => overruledEdits[0]);
  const sentence = useDocument((document) => (edit === undefined ? '' : overruledText(document, edit)));
  if (edit === undefined) return null;
  return (
    <TopNotice text={sentence}>
      <Button
        label="I HAVE READ THIS"
        onPress={() => documents.update((current) => withoutOverruled(current, edit), false)}
        variant="secondary"
      />
    </TopNotice>
  );
}
