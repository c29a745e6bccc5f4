import { useSubject } from '../../core/core-context';
import { ReloadingRecords } from '../../reloading/screens/ReloadingRecords';
import type { PageProps } from './pages';
import { createWorkspace } from './workspace';

export function ReloadingPage({ shown }: PageProps) {
  const { cabinet, editPersonalItem } = useSubject(createWorkspace);
  return (
    <ReloadingRecords
      onEdit={editPersonalItem}
      onLifecycle={cabinet.applyLifecycleChange}
      onPermanentDelete={cabinet.confirmPermanentDeletion}
      shown={shown}
    />
  );
}
