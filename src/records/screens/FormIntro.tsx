import { Text } from 'react-native';
import { QuietLine } from '../../ui/QuietLine';
import { textStyles } from '../../ui/styles/text';

/** How to begin a record: whoever changes a stored one only finds it in passing. */
export const FormIntro = ({ text, isStored }: { text: string; isStored: boolean }) =>
  isStored ? <QuietLine texts={[text]} /> : <Text style={textStyles.cardBody}>{text}</Text>;
