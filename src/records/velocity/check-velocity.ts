import { dialogsInChosenUnits } from '../../core/chosen-units';
import type { Core } from '../../core/core';
import { withConfirmed } from '../called-right';
import type { FormRequest } from '../form-requests';
import type { OpenVelocity } from './open-velocity';

/** Only the owner knows which velocity a load has. What they say of it counts on every page, and on every phone. */
export function checkVelocity(
  core: Pick<Core, 'documents' | 'platform'>,
  { question, other, keep, answers }: OpenVelocity,
  openForm: (request: FormRequest) => void,
): void {
  dialogsInChosenUnits(core).show({
    ...question,
    dismissable: true,
    // Pressed out of habit, the main button must say nothing of the velocity.
    buttons: [
      { label: 'LATER' },
      { label: other.label, look: 'cancel', onPress: () => openForm(other.request) },
      { label: keep, look: 'cancel', onPress: () => core.documents.update(withConfirmed(answers)) },
    ],
  });
}
