import type { Dialogs } from '../platform/dialogs';
import { inScopeUnit } from '../shared/units';
import { withChosenUnits } from '../shared/units-in-text';
import type { Core } from './core';

/** Dialogs for what rules say: they tell all values in stored units, and the chosen ones join them here. Angles are for the scope in use. */
export const dialogsInChosenUnits = ({
  documents,
  platform,
}: Pick<Core, 'documents' | 'platform'>): Pick<Dialogs, 'show'> => ({
  show({ message, ...request }) {
    const { settings, rifles, activeRifleId } = documents.latest();
    const scope = rifles.find(({ id }) => id === activeRifleId);
    platform.dialogs.show({
      ...request,
      message: message && withChosenUnits(message, inScopeUnit(settings, scope)),
    });
  },
});
