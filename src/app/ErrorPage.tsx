import { StyleSheet, Text } from 'react-native';
import { Button, buttonStyles } from '../ui/Button';
import { MessagePage } from '../ui/MessagePage';
import { code } from '../ui/styles/type';
import { outdoorColors as colors } from '../ui/theme';

interface ErrorPageProps {
  title: string;
  text: string;
  detail: string;
  action: string;
  onAction: () => void;
}

/** Instead of the app: what stopped it, that the record is safe, and the way on. */
export function ErrorPage({ title, text, detail, action, onAction }: ErrorPageProps) {
  return (
    <MessagePage text={text} title={title}>
      <Text selectable style={styles.errorDetail}>
        {detail}
      </Text>
      <Button label={action} onPress={onAction} style={buttonStyles.buttonWide} />
    </MessagePage>
  );
}

const styles = StyleSheet.create({
  errorDetail: {
    ...code(12),
    alignSelf: 'stretch',
    backgroundColor: colors.errorSurface,
    borderRadius: 10,
    color: colors.errorText,
    padding: 12,
  },
});
