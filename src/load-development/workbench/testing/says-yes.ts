import type { Dialogs } from '../../../platform/dialogs';

/** Whoever says yes to each question. */
export const saysYes: Pick<Dialogs, 'show'> = { show: ({ buttons = [] }) => buttons.at(-1)!.onPress?.() };
