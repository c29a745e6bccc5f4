import { useStore } from 'zustand';
import { useCore, useDocument } from '../../core/core-context';
import { firingContext } from '../firing-context';
import { SetupLine } from './SetupLine';
import { ActiveProfile } from './SolutionTab';

/** Beside the records and settings: which rifle and load they concern, and the way to change them. */
export function ActiveSetupBar() {
  const { navigation } = useCore();
  const { activeRifle, activeLoad } = useDocument(firingContext);
  const open = useStore(navigation, (state) => state.activeSetupOpen);
  return (
    <>
      <SetupLine
        accessibilityLabel="Show or hide active setup"
        action={open ? 'HIDE' : 'OPEN'}
        expanded={open}
        label="ACTIVE SETUP"
        loadName={activeLoad?.name}
        onPress={() => navigation.setActiveSetupOpen(!open)}
        rifleName={activeRifle?.name}
      />
      {open && <ActiveProfile presentation="bar" />}
    </>
  );
}
