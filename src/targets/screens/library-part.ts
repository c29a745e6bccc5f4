import type { LibraryChoices } from '../library/choices';

/** What each section of the target library gets. */
export interface LibraryPartProps {
  choices: LibraryChoices;
  disabled: boolean;
  onChange: (choices: LibraryChoices) => void;
}
