import { Text } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { LdCard, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { chooseDesign } from '../library/choices';
import { GENERIC_TARGET_DESIGNS } from '../library/designs';
import type { LibraryPartProps } from './library-part';

export function DesignChoice({ choices, disabled, onChange }: LibraryPartProps) {
  return (
    <LdSection eyebrow="1 · DESIGN" title="Choose an aiming pattern">
      {GENERIC_TARGET_DESIGNS.map(({ id, label, description }) => {
        const selected = id === choices.designId;
        return (
          <LdCard key={id} selected={selected}>
            <Text style={common.subheading}>{label}</Text>
            <Text style={common.muted}>{description}</Text>
            <LdButton
              disabled={disabled}
              label={selected ? 'SELECTED' : 'SELECT DESIGN'}
              onPress={() => onChange(chooseDesign(choices, id))}
              primary={selected}
            />
          </LdCard>
        );
      })}
    </LdSection>
  );
}
