import { type ReactNode, useMemo } from 'react';
import { View } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { landsNotice } from '../workflow/measured-lands';
import type { PlaceProps } from './place-props';

interface LandsInDoubtProps extends PlaceProps<'plan'> {
  /** Leads to the field. */
  onEnter: () => void;
  /** What else answers it. */
  children?: ReactNode;
}

/** For whoever seats bullets by where the rifling of a former barrel began. */
export function LandsInDoubt({ place, onEnter, children }: LandsInDoubtProps) {
  const notice = useMemo(() => landsNotice(place), [place]);
  if (notice === '') return null;
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>{notice}</LdNotice>
      <View style={common.row}>
        <LdButton compact label="ENTER THE LANDS CONTACT" onPress={onEnter} />
        {children}
      </View>
    </View>
  );
}
