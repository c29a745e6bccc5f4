import { Text, type TextProps } from 'react-native';
import { LARGEST_SCALE } from './styles/type';

/** Of a page or of a part of it. */
export const Title = (props: TextProps) => <Text maxFontSizeMultiplier={LARGEST_SCALE} {...props} />;
