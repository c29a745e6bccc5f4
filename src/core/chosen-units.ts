import type { Dialogs } from '../platform/dialogs';
import { withChosenUnits } from '../shared/units';
import type { Core } from './core';

/** Dialogs for what rules say: they tell all values in stored units, and the chosen ones join them here. */
export const dialogsInChosenUnits = ({
  documents,
  platform,
}: Pick<Core, 'documents' | 'platform'>): Pick<Dialogs, 'show'> => ({
  show: ({ message, ...request }) =>
    platform.dialogs.show({
      ...request,
      message: message && withChosenUnits(message, documents.latest().settings),
    }),
});
