import { ScrollView, Text } from 'react-native';
import { AppLogo } from '../ui/AppLogo';
import { Button } from '../ui/Button';
import { styles } from '../ui/styles';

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
    <ScrollView contentContainerStyle={styles.errorPage} style={styles.app}>
      <AppLogo compact />
      <Text accessibilityRole="header" style={styles.errorTitle}>
        {title}
      </Text>
      <Text style={styles.errorText}>{text}</Text>
      <Text selectable style={styles.errorDetail}>
        {detail}
      </Text>
      <Button label={action} onPress={onAction} style={styles.buttonWide} />
    </ScrollView>
  );
}
