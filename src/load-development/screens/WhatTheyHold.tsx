/*
 * Asks what is in certain rounds whenever the workbench holds such a question, and hands the
 * answer back through the question's own callback. The user picks the test points, then one of the
 * offered answers. An answer with a value is passed on at once; one without closes the question
 * and leads to the field where the charge is typed. Closing the sheet or cancelling answers null.
 */
import { useState } from 'react';
import { ScrollView } from 'react-native';
import { type HeldAnswer, heldAnswers } from '../../records/charges/held-rounds';
import { Button } from '../../ui/Button';
import { Sheet } from '../../ui/Sheet';
import { ToggleLine } from '../../ui/ToggleLine';
import { pointFields } from '../run-editor/run-fields';
import type { HeldQuestion } from '../workbench/workbench';
import { useBench, usePlace, useWorkbenchState } from './bench-context';
import { usePointName } from './point-name';

/** Whoever has written something of rounds, or knows better than their plan, says what is in them, on whichever page that is asked. */
export function WhatTheyHold() {
  const question = useWorkbenchState(({ asksHeld }) => asksHeld);
  return question && <HeldSheet {...question} />;
}

function HeldSheet({ perhaps, among, answer }: HeldQuestion) {
  const { run } = usePlace();
  const { stages } = useBench();
  const nameOf = usePointName();
  // With no run open the list is empty. Otherwise it holds the run's results for the points asked
  // about, in the run's order.
  const results = run?.results.filter(({ testPointId }) => among.includes(testPointId)) ?? [];
  const isOfOne = among.length === 1;
  // A single point is chosen from the start, as its list isn't shown. With several, none is
  // chosen, and the answers stay disabled until one is.
  const [chosen, setChosen] = useState<readonly string[]>(isOfOne ? among : []);
  const toggle = (id: string, isChosen: boolean) =>
    setChosen((before) => (isChosen ? [...before, id] : before.filter((each) => each !== id)));

  function say({ member, value }: HeldAnswer) {
    // The test is for undefined and not for falsiness, so a value of zero would still count as an
    // answer.
    if (value !== undefined) {
      answer({ held: { [member]: value }, pointIds: chosen });
      return;
    }
    answer(null);
    // It is typed where the results of these rounds stand, and looked at there as any charge is.
    const { charge, ofSome } = pointFields(results.find((each) => chosen.includes(each.testPointId))!.id, 0);
    // One field can take the cursor, so the first chosen point in the run's order supplies it:
    // with points 3 and 2 ticked, that is point 2. The member decides between the field for some
    // of the rounds and the one for the charge.
    const { key: fieldKey } = member === 'grainsOfSome' ? ofSome : charge;
    void stages.openRun(run!, 'results', { fieldKey });
  }
  return (
    <Sheet
      onClose={() => answer(null)}
      title={isOfOne ? 'What do these rounds hold?' : 'Which rounds hold something else?'}
    >
      {!isOfOne && (
        <ScrollView style={{ flexShrink: 1 }}>
          <ToggleLine
            label="All of them"
            note={`${results.length} test points`}
            onChange={(isChosen) => setChosen(isChosen ? among : [])}
            value={chosen.length === among.length}
          />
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
      )}
      {heldAnswers(perhaps).map((each) => (
        <Button
          disabled={chosen.length === 0}
          key={each.label}
          label={each.label}
          onPress={() => say(each)}
          variant="secondary"
        />
      ))}
      <Button label="CANCEL" onPress={() => answer(null)} variant="ghost" />
    </Sheet>
  );
}
