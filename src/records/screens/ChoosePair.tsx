import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { Button } from '../../ui/Button';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { activeRifle, misfitNotice } from '../active-pair';
import { createFormRequests } from '../form-requests';
import { nameAmong } from '../names/name-among';
import type { RifleProfile } from '../record-types';
import { ChargeNotice } from './ChargeNotice';
import { RifleChoice } from './RifleChoice';
import { UnfitLoad } from './UnfitLoad';

interface ChoosePairProps {
  /** What happened to the pair that was in use, with the way back to it. */
  notice?: ReactNode;
  /** What the page needs the pair for. */
  text?: string;
  /** Where choosing a load does more than put it in use. */
  onSelectLoad?: (loadId: string) => void;
}

/** Stands wherever a page has no rifle or load to work with: both are chosen right there. */
export function ChoosePair(props: ChoosePairProps) {
  const rifle = useDocument(activeRifle);
  return rifle ? <ChooseLoad rifle={rifle} {...props} /> : <ChooseRifle {...props} />;
}

function ChooseRifle({ notice, text }: ChoosePairProps) {
  const { documents } = useCore();
  const { open } = useSubject(createFormRequests);
  const document = useDocument((latest) => latest);
  const hasRifles = document.rifles.some(isPersonalItemVisible);
  return (
    <Section
      accent="orange"
      eyebrow={hasRifles ? 'ACTIVE PAIR' : 'GET STARTED'}
      title={hasRifles ? 'Select a rifle' : 'Build your first setup'}
    >
      {notice}
      {text && <Text style={textStyles.cardBody}>{text}</Text>}
      {!hasRifles && (
        <Text style={textStyles.cardBody}>
          Create a rifle manually or select a published rifle from the connected server. Your completed setup
          remains available offline.
        </Text>
      )}
      <RifleChoice document={document} documents={documents} />
      <Button
        label="CREATE RIFLE PROFILE"
        onPress={() => open({ kind: 'rifle' })}
        variant={notice || hasRifles ? 'secondary' : 'primary'}
      />
    </Section>
  );
}

function ChooseLoad({ rifle, notice, text, onSelectLoad }: ChoosePairProps & { rifle: RifleProfile }) {
  const { documents } = useCore();
  const { open } = useSubject(createFormRequests);
  const document = useDocument((latest) => latest);
  const loads = document.loads.filter(
    (load) => load.rifleId === rifle.id && isPersonalItemVisible(load) && !misfitNotice(rifle, load),
  );
  const hasLoads = loads.length > 0;
  const select = (activeLoadId: string) => documents.update((current) => ({ ...current, activeLoadId }));
  return (
    <Section
      accent="orange"
      eyebrow="ACTIVE PAIR"
      title={hasLoads ? 'Select a load profile' : 'Add a load profile'}
    >
      {notice}
      {text && <Text style={textStyles.cardBody}>{text}</Text>}
      <RifleChoice chosenId={rifle.id} document={document} documents={documents} />
      {!hasLoads && <UnfitLoad rifleId={rifle.id} />}
      {hasLoads ? (
        <ChoiceRow
          choices={loads.map((load) => ({
            value: load.id,
            label: nameAmong('load', load, { ...document, loads }),
          }))}
          label="Load"
          onChange={onSelectLoad ?? select}
          value=""
        />
      ) : (
        <>
          <Text style={textStyles.cardBody}>
            A rifle can have any number of separate load profiles. Add one before calculating so the
            projectile, working G7 BC and measured muzzle velocity are traceable to this setup.
          </Text>
          <Text style={textStyles.cardBody}>
            A load is the ammunition that you shoot, bought or handloaded. Have its box at hand: the form says
            what to look for on it.
          </Text>
        </>
      )}
      {loads.map((load) => (
        <ChargeNotice document={document} item={load} key={load.id} kind="load" name={load.name} />
      ))}
      <Button
        label={hasLoads ? 'CREATE ANOTHER LOAD' : 'CREATE LOAD PROFILE'}
        onPress={() => open({ kind: 'load' })}
        variant={notice || hasLoads ? 'secondary' : 'primary'}
      />
    </Section>
  );
}
