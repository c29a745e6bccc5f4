/*
 * Asks which test points a statement applies to, in a sheet that is open as long as the workbench
 * state holds a `choosing`. Whoever asked gets the reply through `answer`, as a list of test point
 * ids. An empty list stands for cancelling, and so does closing the sheet.
 */
import { useState } from 'react';
import { ScrollView } from 'react-native';
import { heldRoundText, NOT_KNOWN } from '../../../records/charges/held-rounds';
import { Button } from '../../../ui/Button';
import { Sheet } from '../../../ui/Sheet';
import { ToggleLine } from '../../../ui/ToggleLine';
import type { ChoiceOfPoints } from '../../workbench/workbench';
import { usePlace, useWorkbenchState } from '../bench-context';
import { usePointName } from '../point-name';

/** What was written of a whole run may be true of some of its rounds: their owner says of which. */
export function WhichRounds() {
  const choosing = useWorkbenchState((state) => state.choosing);
  return choosing && <Choice {...choosing} />;
}

function Choice({ held, among, answer }: ChoiceOfPoints) {
  const { run } = usePlace();
  const nameOf = usePointName();
  // Ids of test points, not of results, because `among` and `answer` deal in those. THESE stays
  // disabled while this is empty, since an empty answer would read as a cancel.
  const [chosen, setChosen] = useState<readonly string[]>([]);
  // Follows the order of the run, not that of `among`. Without an open run the list is empty.
  const results = run?.results.filter(({ testPointId }) => among.includes(testPointId)) ?? [];
  // Builds on the state before it, so quick presses one after the other don't overwrite each
  // other.
  const toggle = (id: string, isChosen: boolean) =>
    setChosen((before) => (isChosen ? [...before, id] : before.filter((each) => each !== id)));
  const title =
    held.heldGrains === NOT_KNOWN ? 'Which aren’t to be fired?' : `Which rounds hold ${heldRoundText(held)}?`;
  return (
    <Sheet onClose={() => answer([])} title={title}>
      <ScrollView style={{ flexShrink: 1 }}>
        {results.map((result, i) => (
          <ToggleLine
            key={result.id}
            label={`Point ${i + 1}`}
            note={nameOf(result)}
            onChange={(isChosen) => toggle(result.testPointId, isChosen)}
            value={chosen.includes(result.testPointId)}
          />
        ))}
      </ScrollView>
      <Button disabled={chosen.length === 0} label="THESE" onPress={() => answer(chosen)} />
      <Button label="ALL OF THEM" onPress={() => answer(among)} variant="secondary" />
      <Button label="CANCEL" onPress={() => answer([])} variant="ghost" />
    </Sheet>
  );
}
