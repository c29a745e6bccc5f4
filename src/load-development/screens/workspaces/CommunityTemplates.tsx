/*
 * Lists the templates that the community store offers and lets the owner install a copy of one or
 * report it. An effect asks the store to browse when the section appears and again when the
 * connection changes; the store's state then brings the list or a problem. Installing and
 * reporting both run through `TemplateButton` with the same `actions`, and `toldAt` names the
 * place where the outcome is read: the card for an install, the top of the section for a report.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { inWords } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdCard, LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  type CommunityWorkflowTemplateRecord,
  REPORT_REASONS,
  WITHOUT_WORDS,
} from '../../sync/community-templates';
import { RECONNECT } from '../../workbench/desks/server/community-templates';
import { useBench } from '../bench-context';
import { TemplateButton } from './TemplateButton';
import type { TemplateActions } from './use-template-actions';

const NONE = 'No approved standard/community templates were returned.';
/**
 * The key under which a report's outcome is told. It is used by `outcomeAt` in the section and by
 * `toldAt` in the form, and the two must match. As the outcome stands above the list, it can still
 * be read when the reported card has gone or its form is folded.
 */
const REPORTS = 'reports';

/** What other shooters have shared. */
export function CommunityTemplates({ actions }: { actions: TemplateActions }) {
  const { communityTemplates } = useBench();
  const { offered, problem } = useStore(communityTemplates);
  // Being disconnected adds a notice but hides nothing: whatever the store still offers is drawn
  // below it.
  const { isConnected, outcomeAt } = actions;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another connection may lead to other templates.
  useEffect(() => void communityTemplates.browse(), [communityTemplates, isConnected]);
  // A record without a publication id stays only if it is `standard`, and its card then has text
  // but no buttons. Any other kind without one is dropped. While nothing has been offered yet,
  // `shown` is undefined, so neither cards nor the empty note appear; the note needs a list that
  // came and had nothing left.
  const shown = offered?.filter(
    ({ publicationId, templateKind }) => publicationId || templateKind === 'standard',
  );
  return (
    <LdSection eyebrow="CONNECTED · MODERATED · RECIPE-FREE" title="Community repository">
      {!isConnected && <LdNotice>{RECONNECT}</LdNotice>}
      {problem !== '' && (
        <>
          <LdNotice warning>{problem}</LdNotice>
          <LdButton label="RETRY" onPress={() => void communityTemplates.browse()} />
        </>
      )}
      {outcomeAt(REPORTS)}
      {shown?.map((record) => (
        <CommunityTemplate actions={actions} key={record.templateVersionId} record={record} />
      ))}
      {shown?.length === 0 && <LdEmpty>{NONE}</LdEmpty>}
    </LdSection>
  );
}

interface CommunityTemplateProps {
  record: CommunityWorkflowTemplateRecord;
  actions: TemplateActions;
}

function CommunityTemplate({ record, actions }: CommunityTemplateProps) {
  const { communityTemplates } = useBench();
  // The publication id does two jobs on the card: it admits the buttons, and it is the key for the
  // outcome of an install, which is thus told on this card and not on its neighbours.
  const { publicationId, publicAlias, name, templateKind, versionNumber, description } = record;
  // Held by the card, so several forms can be open at once. Folding one unmounts it, and the
  // reason and detail entered there are lost.
  const [isReporting, setReporting] = useState(false);
  // `||` passes over an empty alias as well as a missing one; `??` would leave the card without a
  // title.
  const title = publicAlias || name;
  return (
    <LdCard>
      <Text style={common.subheading}>{title}</Text>
      <Text style={common.muted}>{`${templateKind.toUpperCase()} · version ${versionNumber}`}</Text>
      <Text style={common.text}>{description || WITHOUT_WORDS}</Text>
      {publicationId && (
        <>
          {actions.outcomeAt(publicationId)}
          <View style={common.row}>
            <TemplateButton
              actions={actions}
              doing="Install template"
              done={`“${title}” is among your templates.`}
              label="INSTALL PERSONAL COPY"
              toldAt={publicationId}
              work={() => communityTemplates.install(record)}
            />
            <LdButton
              danger
              disabled={actions.isOff}
              expanded={isReporting}
              label="REPORT"
              onPress={() => setReporting(!isReporting)}
            />
          </View>
          {isReporting && <Report actions={actions} publicationId={publicationId} />}
        </>
      )}
    </LdCard>
  );
}

/** A report can take a template from everybody: it is sent by a press of its own. */
function Report({ publicationId, actions }: { publicationId: string; actions: TemplateActions }) {
  const { communityTemplates } = useBench();
  // The first reason is chosen from the start, so a report can't go out without one, while the
  // detail may stay empty. Sending doesn't clear either field here.
  const [reason, setReason] = useState<(typeof REPORT_REASONS)[number]>(REPORT_REASONS[0]);
  const [detail, setDetail] = useState('');
  return (
    <>
      <LdChoices
        disabled={actions.isOff}
        labelOf={(code) => `REPORT: ${inWords(code)}`}
        onChoose={setReason}
        options={REPORT_REASONS}
        value={reason}
      />
      <LdInput
        disabled={actions.isOff}
        label="Optional report detail"
        onChangeText={setDetail}
        value={detail}
      />
      <TemplateButton
        actions={actions}
        danger
        doing="Report template"
        done="Reported to the moderators."
        label="SEND REPORT"
        toldAt={REPORTS}
        work={() => communityTemplates.report(publicationId, reason, detail)}
      />
    </>
  );
}
