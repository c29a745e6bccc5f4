import type { RevisionRecords } from './revision-records';

/** What the title leaves for a file name: small letters and digits, joined by hyphens. */
const titleSlug = (title: string, longest: number): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, longest) || 'plan';

const LONGEST_SLUG = { pdf: 60, csv: 50, xlsx: 50 } as const;

/** As the owner reads it in the folder that the file was sent to. */
export const reportFileName = (
  content: 'plan' | 'results',
  { plan, revision }: Pick<RevisionRecords, 'plan' | 'revision'>,
  ending: keyof typeof LONGEST_SLUG,
): string =>
  `tallowvane-load-development-${content}-${titleSlug(plan.title, LONGEST_SLUG[ending])}-r${revision.revisionNumber}.${ending}`;
