import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { type TargetLink, targetPhotoTargetLinksMatch } from './target-link';

/**
 * The document with sheets that have left the app, the one printed last at the end: from now on, their photos are known by
 * their codes.
 */
export function withPrintedTargets(document: LocalData, links: readonly TargetLink[]): LocalData {
  const { targetPhotoWorkspace: workspace } = document;
  const printedTargets = links.reduce<readonly TargetLink[]>((printed, link) => {
    const before = printed.find((other) => targetPhotoTargetLinksMatch(other, link));
    return [...printed.filter((other) => other !== before), before ? { ...before, ...link } : link];
  }, workspace.printedTargets);
  return { ...document, targetPhotoWorkspace: { ...workspace, printedTargets } };
}

/** What is known of the paper of a sheet, as it was printed last. */
export const printedLink = (
  { targetPhotoWorkspace }: Pick<LocalData, 'targetPhotoWorkspace'>,
  targetId: string,
): TargetLink | undefined =>
  targetPhotoWorkspace.printedTargets.findLast((link) => link.targetId === targetId);

/** Each sheet as it was printed last, the latest first. */
export const latestPrints = remembered((printed: readonly TargetLink[]): readonly TargetLink[] => {
  const lastOf = new Map(printed.map((link) => [link.targetId, link]));
  return printed.filter((link) => lastOf.get(link.targetId) === link).reverse();
});
