/*
 * Offers three ways on from a run: the same test again, a further sample with another shot count,
 * and an analysis of all compatible runs. The typed text is the one thing kept here; the count,
 * the error, the note and the state of the sample button are worked out from it at each render. A
 * press hands over to the bench or to the stages, which do the work. The buttons and the field go
 * off while the bench is locked or the run editor has something pending.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdSection } from '../../../ui/strong/panels';
import { MOST_SHOTS, readShots } from '../../plan-editor/points';
import { hasResults } from '../../run-editor/points';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { Remarks } from '../Remarks';
import { useTelling } from '../use-telling';
import { useRunEditor } from './run-context';

const MORE_SHOTS = 5;
const TWO_WAYS =
  'Exact repeat preserves every frozen per-point sample count. Additional sample requires an explicitly different intended count, remains separately labelled, and shares the compatible sample group; neither overwrites the original run.';

/** The same test once more, or with more shots. */
export function RepeatSection({ place }: PlaceProps<'run'>) {
  const { run } = place;
  const { do: bench } = useWorkbench();
  const { stages } = useBench();
  const telling = useTelling();
  const editor = useRunEditor();
  const isPending = useStore(editor, editor.isPending);
  // The hook stands left of the ||, so it runs at each render whatever isPending says.
  const isOff = useIsLocked() || isPending;
  const { results, intendedSampleCountsByTestPoint: intended } = run;
  // Read once, at mount: a later change of the run leaves the typed text alone. The 0 keeps
  // Math.max from giving -Infinity for a run without counts. Counts of 5, 5 and 7 start the field
  // at 12.
  const [text, setText] = useState(() => String(Math.max(0, ...Object.values(intended)) + MORE_SHOTS));
  const count = readShots(text);
  // One differing point is enough: with 5 and 7 intended, a typed 5 is still another sample. A
  // null count differs from every number, so the error shows without the note.
  const isAnother = results.some(({ testPointId }) => intended[testPointId] !== count);
  return (
    <LdSection title="Shoot it again">
      {results.some(hasResults) && (
        <Remarks place={place} pointIds={results.map(({ testPointId }) => testPointId)} />
      )}
      <LdButton
        disabled={isOff}
        label="REPEAT THIS EXACT TEST"
        onPress={() => void telling(bench.repeatRun())}
        primary={results.some(hasResults)}
      />
      <LdInput
        disabled={isOff}
        error={count === null ? `Enter a whole number from 1 to ${MOST_SHOTS}.` : undefined}
        label="Additional sample shots / point"
        note={isAnother ? undefined : 'This run has as many already: repeat the exact test instead.'}
        numeric
        onChangeText={setText}
        value={text}
      />
      <LdButton
        disabled={isOff || count === null || !isAnother}
        label="ADD AN INDEPENDENT SAMPLE"
        onPress={() => void telling(bench.addSample(count!))}
      />
      <LdButton
        disabled={isOff}
        label="ANALYSE ALL COMPATIBLE RUNS"
        onPress={() => void stages.analyseAll()}
      />
      <QuietLine onStrong texts={[TWO_WAYS]} />
    </LdSection>
  );
}
