import { useMemo } from 'react';
import { View } from 'react-native';
import { useFormState } from '../../ui/form/Form';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice } from '../../ui/strong/panels';
import { LANDS_KEY } from '../plan-editor/inputs';
import { currentInstead } from '../workbench/place';
import { landsNotice } from '../workflow/measured-lands';
import { useBench } from './bench-context';
import type { PlaceProps } from './place-props';

/** For whoever seats bullets by where the rifling of a former barrel began. */
export function LandsInDoubt({ place }: PlaceProps<'plan'>) {
  const { planEditors } = useBench();
  const { guide } = useFormState();
  const notice = useMemo(() => landsNotice(place), [place]);
  if (notice === '') return null;
  const current = currentInstead(place) ?? place.revision;
  const isOpen = place.run === null && current === place.revision;
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>{notice}</LdNotice>
      <LdButton
        compact
        label="ENTER THE LANDS CONTACT"
        onPress={() => (isOpen ? guide.goTo(LANDS_KEY) : planEditors.openAt(current, LANDS_KEY))}
      />
    </View>
  );
}
