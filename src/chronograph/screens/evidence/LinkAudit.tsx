/*
 * Lists the links between this session and Range Day shots, then the candidates that could still
 * be linked, then the log of link events. Nothing is changed here: a press hands the whole link or
 * candidate to a callback from the props, and the new state comes back through the model. Links
 * and events are separate lists of the model, and only the links decide whether a candidate counts
 * as linked.
 */
import { Text, View } from 'react-native';
import { firedAtText } from '../../../records/shot-time';
import { localTimeText } from '../../../shared/times';
import { spaced } from '../../../shared/words';
import { Button } from '../../../ui/Button';
import { body, muted, success } from '../../status-line';
import { StatusLines } from '../StatusLines';
import type { PanelProps } from './panel-props';
import { decimals } from './panel-texts';
import { evidenceStyles as styles } from './styles';

/** Which shots of Range Days belong to this session, by the user's own word. */
export function LinkAudit({ model, linkCandidates = [], linkNote, ...actions }: PanelProps) {
  // The two callbacks are optional and act differently when absent: without onUnlinkEvidence its
  // button isn't drawn at all, while without onLinkCandidate the link button stays visible but
  // disabled.
  const { onLinkCandidate, onUnlinkEvidence } = actions;
  const { evidenceLinks, evidenceLinkEvents } = model;
  // Matches by shot event id alone and looks in the links, not in the events, so a shot that
  // appears only in the log can still be linked. Its answer both disables the candidate's button
  // and changes the label to "LINKED".
  const isLinked = (id: string) => evidenceLinks.some(({ shotEventId }) => shotEventId === id);
  return (
    <>
      <Text style={styles.muted}>
        Links are manual and validate exact rifle, load and profile version. TallowVane never pairs
        chronograph rounds to historical shots by row order.
      </Text>
      {evidenceLinks.map((link) => (
        <View key={link.linkId} style={styles.card}>
          <StatusLines
            lines={[
              success(`LINKED · ${decimals(link.distanceM, 0)} m · shot ${link.shotEventId}`),
              body(`Range Day ${link.rangeDayId} / row ${link.rangeDayRowId}`),
              body(
                `DOPE ${link.dopeObservationId ?? 'none'} · photos ${link.targetPhotoRecordIds.join(', ') || 'none'}`,
              ),
            ]}
          />
          <Text style={styles.code}>Profile {link.profileVersionId}</Text>
          {onUnlinkEvidence && (
            <Button label="UNLINK THIS EVIDENCE" onPress={() => onUnlinkEvidence(link)} variant="danger" />
          )}
        </View>
      ))}
      {evidenceLinks.length === 0 && (
        <Text style={styles.muted}>No Range Day shot / DOPE / target-photo links.</Text>
      )}
      {linkCandidates.length > 0 ? (
        <Text style={styles.legend}>COMPATIBLE HISTORICAL RANGE DAY SHOTS</Text>
      ) : (
        <Text style={styles.muted}>
          No compatible Range Day shots in this exact rifle/load/profile scope.
        </Text>
      )}
      {linkNote && <Text style={styles.muted}>{linkNote}</Text>}
      {linkCandidates.map((candidate) => {
        // The shot event id serves as the React key, so it has to be unique among the candidates.
        // It is also handed to firedAtText as the id, next to the candidate's own fields. Unlike
        // the link cards above, a candidate shows only the number of its photos, not their ids.
        const { shotEventId, distanceM, evidenceRole, rangeDayRowId, dopeObservationId } = candidate;
        return (
          <View key={shotEventId} style={styles.card}>
            <StatusLines
              lines={[
                body(
                  `${decimals(distanceM, 0)} m · ${spaced(evidenceRole)} · ${firedAtText({ ...candidate, id: candidate.shotEventId })}`,
                ),
                muted(`Shot ${shotEventId} · row ${rangeDayRowId}`),
                muted(
                  `DOPE ${dopeObservationId ?? 'none'} · photos ${candidate.targetPhotoRecordIds.length}`,
                ),
              ]}
            />
            <Button
              disabled={isLinked(shotEventId) || !onLinkCandidate}
              label={isLinked(shotEventId) ? 'LINKED' : 'LINK SELECTED SHOT'}
              onPress={() => onLinkCandidate?.(candidate)}
            />
          </View>
        );
      })}
      {evidenceLinkEvents.length > 0 && <Text style={styles.legend}>APPEND-ONLY LINK AUDIT</Text>}
      {evidenceLinkEvents.map(({ id, sequence, type, at, shotEventId, reason }) => (
        <Text key={id} style={styles.muted}>
          #{sequence} {type.toUpperCase()} · {localTimeText(at)} · {shotEventId} · {reason}
        </Text>
      ))}
    </>
  );
}
