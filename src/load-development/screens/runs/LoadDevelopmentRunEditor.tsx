import { useStore } from 'zustand';
import { LdNotice } from '../../../ui/strong/panels';
import { useBench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { RunForm } from './RunForm';

const NO_STEP =
  "This run's step is absent from the frozen revision. Keep the record but do not remap it automatically.";

/** One execution of a step: what was loaded for it, and what became of that. */
export function LoadDevelopmentRunEditor({ place }: PlaceProps<'run'>) {
  const { editor } = useStore(useBench().runEditors);
  const { run, revision } = place;
  const step = revision.steps.find(({ id }) => id === run.stepId);
  if (!step) return <LdNotice warning>{NO_STEP}</LdNotice>;
  return editor?.runId === run.id ? <RunForm editor={editor} key={run.id} place={place} step={step} /> : null;
}
