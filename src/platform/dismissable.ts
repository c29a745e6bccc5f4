import type { DialogRequest } from './dialogs';

/** Whoever leaves a question has answered it where one of its buttons does nothing, such as KEEP EDITING. */
export const isDismissable = ({ dismissable, buttons = [] }: DialogRequest): boolean =>
  dismissable ?? buttons.some(({ look, onPress }) => look === 'cancel' && !onPress);
