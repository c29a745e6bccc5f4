/*
 * Shows one overruled edit at a time in a notice on top of the page, with a button that marks it
 * as read and, where there is something to open, one that leads there. Which edit is up, how many
 * there are and what the sentence says are all drawn from the document, so reading one away takes
 * it out of the document and the next moves up by itself. Only the round through the records of
 * one edit is kept here, as state of the button.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import {
  isUnsent,
  type OverruledEdit,
  type UnsentEdit,
  withoutOverruled,
} from '../../document/join/overruled-edits';
import { createFormRequests, hasForm } from '../../records/form-requests';
import { overruledText } from '../../records/join/replaced-values';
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
  // The hook has to run on every render, also with no edit left, so the empty case is answered
  // inside it and the early return comes after.
  const sentence = useDocument((document) => (edit === undefined ? '' : overruledText(document, edit)));
  if (edit === undefined) return null;
  function hasRead(read: OverruledEdit) {
    ignoreSecondTap();
    // Takes the edit out of the document as it is at that moment, not as it was when the notice
    // was drawn, so that changes made in between are kept.
    documents.update((current) => withoutOverruled(current, read), false);
  }
  return (
    <TopNotice text={sentence}>
      {count > 1 && <Text style={textStyles.cardMeta}>1 of {count} to read</Text>}
      <View style={buttonStyles.buttonRow}>
        <LookAt edit={edit} />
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

interface Way {
  key: string;
  name: string;
  go: () => void;
}

/** One after the other: a record opens itself, and one that was put away is found in the cabinet. */
function LookAt({ edit }: { edit: OverruledEdit }) {
  const { navigation } = useCore();
  const { open } = useSubject(createFormRequests);
  const [seen, setSeen] = useState<readonly string[]>([]);

  // Opening needs both: a record still in use and a kind that has a form. A changed rifle opens
  // its own form; whatever was done to a record beyond the three listed here leads to the cabinet.
  function wayTo({ kind, id, did, name }: UnsentEdit): Way {
    const isInUse = did === 'added' || did === 'changed' || did === 'restored';
    const go = () =>
      isInUse && hasForm(kind)
        ? open({ kind, id })
        : navigation.goTo({ tab: 'records', recordTab: 'cabinet' });
    return { key: id, name: `“${name}”`, go };
  }

  // An empty list means that there is nowhere to lead, and the button is then left out altogether.
  // A pairing gives one way at most, and its name may stay empty because a single way is labelled
  // “LOOK AT IT”.
  function waysOn(): Way[] {
    if (typeof edit === 'string') return [];
    if ('paired' in edit) {
      const { kind, id } = edit;
      return hasForm(kind) ? [{ key: id, name: '', go: () => open({ kind, id }) }] : [];
    }
    // Range days and settings have pages of their own.
    if (!isUnsent(edit)) return [];
    const development = {
      key: '',
      name: 'LOAD DEVELOPMENT',
      go: () => navigation.goTo({ tab: 'development' }),
    };
    return [...edit.unsent.map(wayTo), ...(edit.development ? [development] : [])];
  }

  const ways = waysOn();
  // The first way not yet looked at; should all of them count as seen, the first one again. With
  // no ways at all this is undefined.
  const next = ways.find(({ key }) => !seen.includes(key)) ?? ways[0];
  if (!next) return null;
  function look({ key, go }: Way) {
    // With a rifle, a load and the development page, the first two presses leave one and then two
    // keys in `seen`. The third would complete the round, so it empties the list and the fourth
    // press begins with the rifle. A single way completes its round at each press.
    setSeen(ways.every((way) => way.key === key || seen.includes(way.key)) ? [] : [...seen, key]);
    go();
  }
  return (
    <Button
      label={ways.length > 1 ? `LOOK AT ${next.name}` : 'LOOK AT IT'}
      onPress={() => look(next)}
      style={buttonStyles.buttonGrow}
    />
  );
}
