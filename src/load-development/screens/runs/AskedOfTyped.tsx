import { useStore } from 'zustand';
import { useFormState } from '../../../ui/form/Form';
import { LdNotice } from '../../../ui/strong/panels';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import type { RunContent } from '../../run-editor/draft';
import { batchKey, notesOfBoxes } from '../../run-editor/fields';
import { isOpen } from '../../workbench/place';
import { askedOfTyped } from '../../workflow/typed-rounds';
import { usePlace } from '../bench-context';
import { useRunContent } from './run-context';

interface AskedOfTypedProps {
  result: DevelopmentPointResult;
  /** The field for notes at their box is in sight, and asks by itself once it is left. */
  isBesideNotes?: boolean;
}

/** Whoever has rounds in hand reads what CONFIRM or SAVE will ask of them, though nobody has pressed it yet. */
export function AskedOfTyped({ result, isBesideNotes = false }: AskedOfTypedProps) {
  const place = usePlace();
  const { guide, judge } = useFormState();
  const problems = useStore(guide, (state) => state.problems);
  function ofNotes(content: RunContent): string {
    const box = content.batches.find(({ testPointId }) => testPointId === result.testPointId);
    const notes = notesOfBoxes(content).find(({ key }) => box && key === batchKey(box.id, 'notes'));
    if (!notes || (isBesideNotes && notes.key in problems)) return '';
    const doubt = judge?.(notes);
    return doubt ? `At their box: ${doubt.message}` : '';
  }
  const asked = useRunContent((content) => {
    if (!isOpen('run', place) || !place.step) return '';
    const ofRounds = askedOfTyped({ ...place, step: place.step }, content, result);
    return [ofNotes(content), ofRounds].filter(Boolean).join('\n\n');
  });
  return asked !== '' && <LdNotice warning>{asked}</LdNotice>;
}
