/*
 * Chooses by the role in the session between a form for the shared key and a plain explanation.
 * The form sends what was typed through the account and learns from the settings only whether a
 * key is there already, which changes the label of its button.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDraft, useSettings, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { createAccount } from '../account';

/** The owner gives the private server its shared key; everybody else reads that there is nothing to do. */
export function ServerAiSettings() {
  const { session } = useCore();
  // A role that isn't known counts like a member's. The form is a component of its own, so its
  // draft and settings are read only for an owner.
  const owner = useStore(session, (state) => state.accountRole === 'owner');
  if (owner) return <SharedKeyForm />;
  return (
    <Section accent="orange" eyebrow="OPTIONAL ASSISTED WORKFLOWS" title="Managed by the private server">
      <Text style={textStyles.smallMuted}>
        No API key is required on this phone. The private server owner configures the shared contextual
        assisted workflows once for all authorised TallowVane users.
      </Text>
    </Section>
  );
}

function SharedKeyForm() {
  const { saveAiKey, working } = useSubject(createAccount);
  // Any piece of work that the account has under way blocks the button, not only the saving of a
  // key.
  const busy = useStore(working) !== null;
  const [{ aiConfigured }] = useSettings();
  const [key, setKey] = useDraft('server AI key');
  return (
    <Section accent="orange" eyebrow="OPTIONAL SERVER AI" title="Enable contextual assisted workflows">
      <Text style={textStyles.smallMuted}>
        Configure one shared key for voice interpretation, reviewed workflow extraction and optional Load
        Development audit. It is never included in the APK or mobile record.
      </Text>
      <Field label="OpenAI API key" onChangeText={setKey} placeholder="sk-..." secureTextEntry value={key} />
      <Button
        disabled={busy}
        label={aiConfigured ? 'REPLACE SERVER AI KEY' : 'SAVE SERVER AI KEY'}
        onPress={async () => {
          // The field is emptied only after a save that succeeded; after a refusal the key stays
          // there for another try.
          if (await saveAiKey(key)) setKey('');
        }}
      />
    </Section>
  );
}
