/*
 * Mounts a component that reads the document inside a pane, then changes the document while the
 * pane is shown and while it is hidden. Counting the selector's calls shows whether a hidden page
 * does any work.
 */
import { act, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test } from 'vitest';
import { renderIn } from '../testing/render-in';
import { signedInApp } from '../testing/signed-in-app';
import { PersistentRecordPane } from '../ui/PersistentRecordPane';
import { useDocument } from './core-context';

/**
 * Counts outside the component, so that it outlives each drawing and the test can reset it.
 */
let asked = 0;

function Distance() {
  const distanceM = useDocument(({ environment }) => {
    asked += 1;
    return environment.targetDistanceM;
  });
  return <Text>{`${distanceM} m`}</Text>;
}

test('a hidden page asks nothing of the document, and shows what it says by now once it is seen again', () => {
  const { core } = signedInApp({});
  const pane = (active: boolean) => (
    <PersistentRecordPane active={active} renderContent={() => <Distance />} />
  );
  const shootAt = (targetDistanceM: number) =>
    act(() =>
      core.documents.update((document) => ({
        ...document,
        environment: { ...document.environment, targetDistanceM },
      })),
    );
  const { rerender } = renderIn(core, pane(true));
  shootAt(450);
  screen.getByText('450 m');
  rerender(pane(false));
  // Reset only after hiding, since drawing again passes a new selector, which may be run once more
  // on the held state.
  asked = 0;
  shootAt(460);
  expect(asked).toBe(0);
  // Once shown, the selector gets the current state instead of the held one, so 460 appears
  // without another update.
  rerender(pane(true));
  screen.getByText('460 m');
});
