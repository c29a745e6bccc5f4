import type { LocalData } from '../../document/local-data';
import { withPrintedTarget } from '../calibration/last-printed';
import type { TargetLink } from './target-link';

/** The document with sheets that have left the app: from now on, their photos are known by their codes. */
export function withPrintedTargets(document: LocalData, links: readonly TargetLink[]): LocalData {
  const { targetPhotoWorkspace: workspace } = document;
  const printedTargets = links.reduce<readonly TargetLink[]>(withPrintedTarget, workspace.printedTargets);
  return { ...document, targetPhotoWorkspace: { ...workspace, printedTargets } };
}
