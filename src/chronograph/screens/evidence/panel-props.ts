import type { LabradarReportModel } from '../../report/report-model';
import type { ChronographEvidenceLinkCandidate } from '../../session/evidence-links';
import type {
  CalibrationMetric,
  ChronographCalibrationEvent,
  ChronographEvidenceLinkEvent,
} from '../../session/evidence-session';

export interface PanelProps {
  model: LabradarReportModel;
  /** The applies whose values the load still has; by default all that nobody has reverted. */
  activeEvents?: readonly ChronographCalibrationEvent[];
  linkCandidates?: readonly ChronographEvidenceLinkCandidate[];
  linkNote?: string | null;
  /** What a panel can't ask for, it doesn't offer. */
  onLinkCandidate?: (candidate: ChronographEvidenceLinkCandidate) => void;
  onUnlinkEvidence?: (link: ChronographEvidenceLinkEvent) => void;
  onApplyCalibration?: (metric: CalibrationMetric) => void;
  onRevertCalibration?: (event: ChronographCalibrationEvent) => void;
}
