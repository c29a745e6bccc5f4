import type { PersonalItemRef } from '../../document/items/kinds';

/** What happens to whole records. The cabinet does it, and asks first where something could be lost. */
export interface ItemActions {
  onLifecycle: (target: PersonalItemRef, action: 'trash' | 'restore') => void;
  /** Opens it where all that is said of it can be changed. */
  onEdit: (target: PersonalItemRef) => void;
  onPermanentDelete: (target: PersonalItemRef) => void;
}
