import type { LocalData, StoredRecord } from '../../document/local-data';
import { nowIso } from '../../shared/times';
import type { ReloadPhotoDraft } from './draft';

export const photoDrafts = ({ reloadPhotoDrafts }: LocalData): readonly ReloadPhotoDraft[] =>
  reloadPhotoDrafts as unknown as ReloadPhotoDraft[];

const withDrafts = (document: LocalData, drafts: readonly ReloadPhotoDraft[]): LocalData => ({
  ...document,
  reloadPhotoDrafts: drafts as unknown as StoredRecord[],
});

export const findPhotoDraft = (document: LocalData, id: string | null): ReloadPhotoDraft | undefined =>
  photoDrafts(document).find((draft) => draft.id === id);

export const withNewDraft = (document: LocalData, draft: ReloadPhotoDraft): LocalData =>
  withDrafts(document, [draft, ...photoDrafts(document)]);

/** The document with one draft changed as it stands by now; one that is gone stays away. */
export const withDraftChanged = (
  document: LocalData,
  id: string,
  change: (draft: ReloadPhotoDraft) => Partial<ReloadPhotoDraft> | null,
): LocalData =>
  withDrafts(
    document,
    photoDrafts(document).map((draft) => {
      const changes = draft.id === id && change(draft);
      return changes ? { ...draft, ...changes, updatedAt: nowIso() } : draft;
    }),
  );
