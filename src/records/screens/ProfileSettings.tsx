/*
 * Puts the export and the import of a profile behind two buttons and hands both actions the
 * platform's functions, the documents and the told object that came in as a prop. The export also
 * gets hearFirst and askServer, which the import does without. Neither result is awaited or shown
 * here.
 */
import { Text, View } from 'react-native';
import { useCore, useSubject } from '../../core/core-context';
import { createOtherPhones } from '../../core/other-phones';
import { Button, buttonStyles } from '../../ui/Button';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { exportPersonalProfile, importPersonalProfile } from '../profiles/profile-actions';
import type { ToldOfProfile } from '../profiles/told-of-profile';

/** A rifle and its load leave as a file, or arrive as one. */
export function ProfileSettings({ told }: { told: ToldOfProfile }) {
  const { documents, platform, askServer } = useCore();
  // hearFirst is taken out of its object and passed on alone, so it mustn't rely on that object
  // being its "this".
  const { hearFirst } = useSubject(createOtherPhones);
  return (
    <Section accent="blue" eyebrow="PORTABLE PROFILE" title="Export or import a personal copy">
      <Text style={textStyles.smallMuted}>
        An imported profile becomes the recipient's independent personal record. No shared live profile is
        created.
      </Text>
      <View style={buttonStyles.buttonRow}>
        <Button
          label="EXPORT ACTIVE PROFILE"
          onPress={() => exportPersonalProfile({ ...platform, documents, hearFirst, askServer, told })}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        <Button
          label="IMPORT PROFILE COPY"
          onPress={() => importPersonalProfile({ ...platform, documents, told })}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
    </Section>
  );
}
