import { LdNotice } from '../../../ui/strong/panels';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { isOpen } from '../../workbench/place';
import { askedOfTyped } from '../../workflow/typed-rounds';
import { usePlace } from '../bench-context';
import { useRunContent } from './run-context';

interface AskedOfTypedProps {
  result: DevelopmentPointResult;
  /** Beside what is noted there. */
  isAtBox?: boolean;
}

/** Whoever has rounds in hand reads what CONFIRM or SAVE will ask of them, though nobody has pressed it yet. */
export function AskedOfTyped({ result, isAtBox = false }: AskedOfTypedProps) {
  const place = usePlace();
  const asked = useRunContent((content) =>
    isOpen('run', place) && place.step
      ? askedOfTyped({ ...place, step: place.step }, content, result, isAtBox).join('\n\n')
      : '',
  );
  return asked !== '' && <LdNotice warning>{asked}</LdNotice>;
}
