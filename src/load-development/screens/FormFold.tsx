import { type ComponentProps, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useFormState } from '../../ui/form/Form';
import { type Fold, FoldedPart } from './Fold';

interface FormFoldProps extends ComponentProps<typeof Fold> {
  /** Whether the field of this key stands inside. */
  holds: (key: string) => boolean;
}

/** Whether a part is open: it opens by itself when the user is led to a field in it. */
export function useOpenFor(holds: (key: string) => boolean, startsOpen = false) {
  const { guide } = useFormState();
  const [isOpen, setIsOpen] = useState(startsOpen);
  const isWanted = useStore(guide, ({ wanted }) => wanted !== null && holds(wanted));
  useEffect(() => {
    if (isWanted) setIsOpen(true);
  }, [isWanted]);
  return [isOpen, setIsOpen] as const;
}

/** A part that holds fields of the form around it. */
export function FormFold({ holds, startsOpen, ...part }: FormFoldProps) {
  const [isOpen, setIsOpen] = useOpenFor(holds, startsOpen);
  return <FoldedPart {...part} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />;
}
