import { View } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import type { PhotoSource } from '../../../platform/photos';
import { errorText } from '../../../shared/error-text';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';

interface PhotoButtonsProps {
  /** In a sentence: "target photo". */
  name: string;
  disabled: boolean;
  /** What is said of a failure that has no reason of its own. */
  failure: string;
  /** Says what came of it. */
  attach: (source: PhotoSource) => Promise<string>;
}

const SOURCES: readonly [label: string, source: PhotoSource, spoken: (name: string) => string][] = [
  ['CHOOSE PHOTO', 'library', (name) => `Choose ${name} to save on this device`],
  ['TAKE PHOTO', 'camera', (name) => `Take ${name}`],
];

/** The two ways to a photo, and what became of the last one. */
export function PhotoButtons({ name, disabled, failure, attach }: PhotoButtonsProps) {
  const outcome = useOutcome(failure);

  async function attachFrom(source: PhotoSource): Promise<string> {
    try {
      return await attach(source);
    } catch (error) {
      throw new Error(`${errorText(error, failure)} Check saved photos before repeating this action.`);
    }
  }

  return (
    <>
      <View style={common.row}>
        {SOURCES.map(([label, source, spoken]) => (
          <LdButton
            accessibilityLabel={spoken(name)}
            disabled={disabled || outcome.doing !== null}
            key={source}
            label={label}
            onPress={() => void outcome.run('Retaining the original privately', () => attachFrom(source))}
            primary={source === 'camera'}
          />
        ))}
      </View>
      <LdOutcome {...outcome} />
    </>
  );
}
