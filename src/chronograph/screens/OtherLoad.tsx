/*
 * Lets the rounds of a saved session be moved to another load. A quiet button comes first and
 * swaps itself for a dropdown; choosing an entry there calls moveRounds at once, with no further
 * step in this component.
 */
import { useMemo, useState } from 'react';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { createChronograph } from '../chronograph';
import { destinationChoices } from '../import/destinations';

/** The way out for rounds that were saved to the wrong load. */
export function OtherLoad({ sessionId, loadId }: { sessionId: string; loadId: string }) {
  const { moveRounds } = useSubject(createChronograph);
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  const [isOpen, setOpen] = useState(false);
  // Any choice whose value is the session's present load is dropped. If that was the only one, the
  // list is empty and not even the button is drawn.
  const choices = useMemo(
    () => destinationChoices({ rifles, loads, settings }).filter(({ value }) => value !== loadId),
    [rifles, loads, settings, loadId],
  );
  if (choices.length === 0) return null;
  if (!isOpen) return <Button label="SHOT WITH ANOTHER LOAD" onPress={() => setOpen(true)} variant="ghost" />;
  return (
    <DropdownField
      choices={choices}
      label="SHOT WITH"
      onChange={(chosen) => moveRounds(sessionId, chosen)}
      placeholder="Choose the rifle and load"
      value=""
    />
  );
}
