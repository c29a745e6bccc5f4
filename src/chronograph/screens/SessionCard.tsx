/*
 * Draws one saved chronograph session from a card that was prepared elsewhere, so hardly any rule
 * about the session is decided here. Data flows down from the card into status lines, evidence
 * blocks and buttons; actions flow back through small handlers that add the sessionId and pass it
 * to the chronograph subject. A card with a report gets the LabRadar panel, and one without gets
 * the plain list of Range Day links, so linking is offered in one place only. The ways to a
 * waiting run and to another load close the card.
 */
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { firedAtText } from '../../records/shot-time';
import { distanceFirst } from '../../shared/units';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { ChronographEvidenceLinkCandidate } from '../session/evidence-links';
import type { ChronographCalibrationEvent, ChronographEvidenceLinkEvent } from '../session/evidence-session';
import { linkAction, unlinkAction } from '../session/link-actions';
import type { SessionCard as Card } from '../session/session-card';
import { body } from '../status-line';
import { BoxField } from './BoxField';
import { LabradarEvidencePanel } from './evidence/LabradarEvidencePanel';
import { OtherLoad } from './OtherLoad';
import { RunsOfRounds } from './RunsOfRounds';
import { StatusLines } from './StatusLines';
import { importStyles as styles } from './styles';

/**
 * memo compares these two props by identity. The card must therefore stay the same object while
 * nothing in it changes, and be a new one when something does: a card changed in place would leave
 * the old text on screen. RunsOfRounds, OtherLoad and RangeDayLinks read the document themselves
 * and can redraw without a new card.
 */
interface SessionCardProps {
  sessionId: string;
  card: Card;
}

/** A saved session. It is drawn again only when something on its card has changed. */
export const SessionCard = memo(function SessionCard({ sessionId, card }: SessionCardProps) {
  const {
    ask,
    confirmRevert,
    correctBox,
    confirmApplySavedChronographCalibration: apply,
  } = useSubject(createChronograph);
  const { open } = useSubject(createFormRequests);
  // Held in a const so that the check before the button still counts inside its onPress, where
  // open needs a value that is there.
  const { goOn } = card;
  // Linking and unlinking go through ask with an action built for this session, while apply and
  // revert have confirm methods of their own.
  const link = (candidate: ChronographEvidenceLinkCandidate) => ask(linkAction(sessionId, candidate));
  const unlink = (linked: ChronographEvidenceLinkEvent) => ask(unlinkAction(sessionId, linked));
  // One handler serves both the Garmin block and the LabRadar panel, so an event is reverted the
  // same way wherever its button stands.
  const revert = (event: ChronographCalibrationEvent) => confirmRevert(sessionId, event);
  return (
    <View style={styles.session}>
      <Text style={textStyles.cardTitle}>{card.title}</Text>
      <Text style={textStyles.cardBody}>{card.setup}</Text>
      {card.boxes && (
        <BoxField
          fromBox={card.fromBox}
          onChange={(fromBox) => correctBox(sessionId, fromBox)}
          question={card.boxes}
        />
      )}
      <Text style={textStyles.cardMeta}>{card.meta}</Text>
      <StatusLines lines={card.figures} />
      {card.garmin && (
        <GarminEvidence
          {...card.garmin}
          applied={card.activeEvents.filter(({ to }) => to.metric === 'mean_v0')}
          onApply={() => apply(sessionId, 'mean_v0')}
          onRevert={revert}
        />
      )}
      <StatusLines lines={card.status} />
      {goOn && <Button label="GO ON WITH THESE ROUNDS" onPress={() => open(goOn)} variant="secondary" />}
      {card.isMeanV0Open && (
        <Button
          label="APPLY MEAN V0 TO THIS LOAD"
          onPress={() => apply(sessionId, 'mean_v0')}
          variant="secondary"
        />
      )}
      {card.report ? (
        <LabradarEvidencePanel
          activeEvents={card.activeEvents}
          linkCandidates={card.linkCandidates}
          linkNote={card.linkNote}
          model={card.report}
          onApplyCalibration={(metric) => apply(sessionId, metric)}
          onLinkCandidate={link}
          onRevertCalibration={revert}
          onUnlinkEvidence={unlink}
        />
      ) : (
        <RangeDayLinks {...card} onLink={link} onUnlink={unlink} />
      )}
      <RunsOfRounds sessionId={sessionId} />
      <OtherLoad loadId={card.loadId} sessionId={sessionId} />
    </View>
  );
});

interface GarminEvidenceProps extends NonNullable<Card['garmin']> {
  /**
   * Holds just the mean V0 events in force, as the card filters them by the metric of their target
   * side. While it has an entry, the apply button is not drawn.
   */
  applied: readonly ChronographCalibrationEvent[];
  onApply: () => void;
  onRevert: (event: ChronographCalibrationEvent) => void;
}

/**
 * Shows either revert or apply, never both: each applied event brings a revert button, and the
 * apply button returns once the list is empty, disabled if canApplyMeanV0 is false. The device is
 * put into the labels without a space after it, so it has to bring its own, as in REVERT APPLIED
 * GARMIN V0.
 */
function GarminEvidence({ device, lines, canApplyMeanV0, applied, onApply, onRevert }: GarminEvidenceProps) {
  return (
    <View style={styles.card}>
      <Text style={styles.eyebrow}>{device ? 'GARMIN SHOTVIEW EVIDENCE' : 'CHRONOGRAPH EVIDENCE'}</Text>
      <StatusLines lines={lines} />
      {applied.map((event) => (
        <Button
          key={event.id}
          label={`REVERT APPLIED ${device}V0`}
          onPress={() => onRevert(event)}
          variant="danger"
        />
      ))}
      {applied.length === 0 && (
        <Button disabled={!canApplyMeanV0} label={`APPLY REVIEWED ${device}MEAN V0`} onPress={onApply} />
      )}
    </View>
  );
}

interface RangeDayLinksProps extends Pick<Card, 'activeLinks' | 'linkCandidates' | 'linkNote'> {
  onLink: (candidate: ChronographEvidenceLinkCandidate) => void;
  onUnlink: (link: ChronographEvidenceLinkEvent) => void;
}

/** What the report of a LabRadar session offers, for all the others. */
function RangeDayLinks({ activeLinks, linkCandidates, linkNote, onLink, onUnlink }: RangeDayLinksProps) {
  const settings = useDocument((document) => document.settings);
  // Shots that are linked already get an unlink button above, so they are taken out here by
  // shotEventId. With candidates A and B and a link to A, only B can still be linked. The text
  // about no compatible shots looks at the unfiltered candidates, so it does not appear merely
  // because all of them are linked.
  const open = linkCandidates.filter(
    (shot) => !activeLinks.some(({ shotEventId }) => shotEventId === shot.shotEventId),
  );
  return (
    <View style={styles.card}>
      <Text style={styles.eyebrow}>RANGE DAY EVIDENCE LINKS</Text>
      {activeLinks.map((link) => (
        <View key={link.linkId} style={styles.round}>
          <StatusLines
            lines={[
              body(
                `${link.distanceM} m · shot ${link.shotEventId} · DOPE ${link.dopeObservationId ?? 'none'} · photos ${link.targetPhotoRecordIds.length}`,
              ),
            ]}
          />
          <Button label="UNLINK THIS EVIDENCE" onPress={() => onUnlink(link)} variant="danger" />
        </View>
      ))}
      {open.map((shot) => (
        <Button
          key={shot.shotEventId}
          label={`LINK SELECTED ${distanceFirst(`${shot.distanceM} M`, shot.distanceM, settings)} SHOT · ${firedAtText({ ...shot, id: shot.shotEventId })}`}
          onPress={() => onLink(shot)}
          variant="secondary"
        />
      ))}
      {activeLinks.length === 0 && linkCandidates.length === 0 && (
        <Text style={textStyles.smallMuted}>
          No compatible Range Day shots in this exact rifle/load/profile scope.
        </Text>
      )}
      {linkNote && <Text style={textStyles.smallMuted}>{linkNote}</Text>}
    </View>
  );
}
