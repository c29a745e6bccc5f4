/*
 * Lets a rifle form attach one of the user's own recorded parts in a chosen role. The parent holds
 * both the role and the form: the first row changes the role, the second lists the visible
 * components that match it and sends what selectPersonalPart makes of the choice through onChange.
 * Where no part matches, a hint takes the place of the second row.
 */
import { useMemo } from 'react';
import { Text } from 'react-native';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { textStyles } from '../../ui/styles/text';
import type { FormChange } from '../forms/record-form';
import type { RifleForm } from '../forms/rifle-form';
import {
  matchingParts,
  PERSONAL_PART_ROLES,
  type PersonalPartRole,
  selectPersonalPart,
} from '../forms/rifle-parts';
import { nameAmong } from '../names/name-among';
import { onlyOfCopy } from '../profiles/of-copy';
import { ChargeNotice } from './ChargeNotice';

const ROLE_CHOICES = PERSONAL_PART_ROLES.map((role) => ({ value: role, label: role }));

interface PersonalPartsProps {
  form: RifleForm;
  document: LocalData;
  /** Empty for a new one. */
  rifleId: string;
  role: PersonalPartRole;
  onChooseRole: (role: PersonalPartRole) => void;
  onChange: (change: FormChange<RifleForm>) => void;
}

/** Attaches parts that the user has recorded before. */
export function PersonalParts({ form, document, rifleId, role, onChooseRole, onChange }: PersonalPartsProps) {
  const { components } = document;
  // Filtered again only when the components array is another one, so a key typed into the form
  // around it doesn't repeat the work.
  const visible = useMemo(() => components.filter(isPersonalItemVisible), [components]);
  const parts = matchingParts(visible, role);
  // Looked up by role alone, so a change of role shows that role's own attachment, and '' selects
  // None where it has none. The way back is alike: None sends '', the search among the parts finds
  // nothing, and selectPersonalPart gets undefined in place of a part.
  const attached = form.componentAttachments.find((attachment) => attachment.role === role);
  return (
    <>
      <ChoiceRow
        choices={ROLE_CHOICES}
        label="Attach my saved custom part as"
        onChange={onChooseRole}
        value={role}
      />
      {parts.length > 0 ? (
        <ChoiceRow
          choices={[
            { value: '', label: 'None' },
            ...parts.map((part) => ({
              value: part.id,
              label: [nameAmong('component', part, { components: parts }), onlyOfCopy(part.id, document)]
                .filter(Boolean)
                .join(' · '),
            })),
          ]}
          label="My matching parts"
          onChange={(partId) =>
            onChange(
              selectPersonalPart(
                form,
                role,
                parts.find(({ id }) => id === partId),
                document.rifles,
                rifleId,
              ),
            )
          }
          value={attached?.componentId ?? ''}
        />
      ) : (
        <Text style={textStyles.smallMuted}>
          No saved {role} part yet. Add one under MY WORKSPACE → Parts, or select it from the catalog above.
        </Text>
      )}
      {parts.map((part) => (
        <ChargeNotice document={document} item={part} key={part.id} kind="component" name={part.name} />
      ))}
    </>
  );
}
