import { Platform, View } from 'react-native';
import { useStore } from 'zustand';
import { createOtherBoxes } from '../../cabinet/other-boxes';
import { PersonalItemCabinet } from '../../cabinet/screens/PersonalItemCabinet';
import { WorkbenchCard } from '../../cabinet/screens/WorkbenchCard';
import { cabinetWorkbenchLink } from '../../cabinet/workbench-link';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { PartsPutAway } from '../../records/screens/PartsPutAway';
import { SafetyNote } from '../SafetyNote';
import { Proposals } from './Proposals';
import { workspaceStyles } from './styles';
import { useVelocityWarning } from './use-velocity-warning';
import { createWorkspace } from './workspace';

/** The browser's form is what phones lead to. */
const isWorkbench = Platform.OS === 'web';

export function CabinetPage({ shown }: { shown: boolean }) {
  const { documents, session } = useCore();
  const data = useDocument((latest) => latest);
  const online = useStore(session, (state) => state.transportOnline);
  const { boxes, open } = useStore(useSubject(createOtherBoxes));
  const { cabinet, openWorkbench, openRecordKind, editPersonalItem } = useSubject(createWorkspace);
  return (
    <PersonalItemCabinet
      after={
        <View style={workspaceStyles.after}>
          {!isWorkbench && (
            <WorkbenchCard
              link={cabinetWorkbenchLink(data.settings.serverAddress, online)}
              onOpen={openWorkbench}
            />
          )}
          <SafetyNote />
        </View>
      }
      before={
        <>
          <Proposals destination="workspace" />
          <PartsPutAway document={data} documents={documents} />
        </>
      }
      boxes={boxes}
      data={data}
      onBulkLifecycle={cabinet.confirmBulkLifecycle}
      onCreate={openRecordKind}
      onEdit={editPersonalItem}
      onEmptyTrash={cabinet.confirmEmptyTrash}
      onLifecycle={cabinet.applyLifecycleChange}
      onOpenRun={open}
      onPermanentDelete={cabinet.confirmPermanentDeletion}
      shown={shown}
      velocityWarning={useVelocityWarning()}
    />
  );
}
