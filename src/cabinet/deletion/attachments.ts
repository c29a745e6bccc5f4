/*
 * Decides which files of a record may be deleted with it, and later deletes them. Planning
 * collects the addresses in the record, then gives each a verdict from its path, the private roots
 * and the rest of the document, without looking at the disk. Execution takes those entries and
 * passes only the eligible ones to a delete function supplied by the caller. Planning has to come
 * while the record is still in the document, since its addresses are read from there.
 */
import { itemsOf, requireItem } from '../../document/items/items';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { isRecord } from '../../shared/stored-values';
import { normalizedPrivateRoots, type PrivateRoot, pathsMeant, privatePath, rootOf } from './private-paths';

const REASONS = {
  blocked_invalid_uri: 'Only an absolute file:// URI without traversal, query or fragment may be deleted.',
  blocked_outside_private_roots: 'The attachment is outside the caller-verified app-private roots.',
  blocked_still_referenced: 'Another retained record or immutable snapshot still references this attachment.',
  eligible_after_filesystem_revalidation:
    'Lexically inside an app-private root; stat, real-path and non-symlink checks are still required.',
};

/** Whether a file may go with its record, and why not. */
export interface AttachmentCleanupEntry {
  uri: string;
  status: keyof typeof REASONS;
  /**
   * Null when the address is invalid or lies in no root. A file that is still referenced has its
   * root here, though it stays.
   */
  privateRoot: string | null;
  reason: string;
  /**
   * Fixed to true, because a verdict rests on the text of the address alone; links and real paths
   * are left to whoever deletes.
   */
  requiresFilesystemRevalidation: true;
}

const ATTACHMENT_KEYS = new Set(['uri', 'photoUri', 'imageUri', 'localImageUri', 'originalUri']);

/** Hands over every file address in a stored value, at any depth. */
function eachAttachment(value: unknown, take: (uri: string) => void): void {
  if (Array.isArray(value)) {
    // Texts directly in a list are passed over, even under a key such as imageUri. Null has the
    // type object too, so isRecord must turn it away one level down.
    for (const entry of value) if (typeof entry === 'object') eachAttachment(entry, take);
    return;
  }
  if (!isRecord(value)) return;
  for (const key of Object.keys(value)) {
    const member = value[key];
    // The key matters for texts only: objects and lists are searched under whatever name they
    // stand.
    if (typeof member === 'object') eachAttachment(member, take);
    else if (typeof member === 'string' && ATTACHMENT_KEYS.has(key) && member.trim()) take(member.trim());
  }
}

/**
 * One shared empty set for the many values without a file.
 */
const NO_PATHS: ReadonlySet<string> = new Set();

/**
 * Depends on nothing but the value, so a result can be kept for it. A stored value must therefore
 * be replaced and not changed in place, or a remembered set would miss a new address.
 */
const pathsUsedBy = remembered((value: object): ReadonlySet<string> => {
  const paths: string[] = [];
  eachAttachment(value, (uri) => paths.push(...pathsMeant(uri)));
  return paths.length > 0 ? new Set(paths) : NO_PATHS;
});

/** Whether anything in the document but the item itself uses the file. */
function isUsedElsewhere(document: LocalData, { kind, id }: PersonalItemRef, path: string): boolean {
  // Compared by identity below, so this must be the very array that the document holds. With a
  // copy, the record's own list would be searched whole, and its own address would block the file.
  const ownList = itemsOf(document, kind);
  const uses = (value: unknown) =>
    typeof value === 'object' && value !== null && pathsUsedBy(value).has(path);
  // The record's own list is searched item by item to leave out the record; every other part is
  // searched as a whole, settings and drafts included.
  return Object.values(document).some((part: unknown) =>
    part === ownList ? ownList.some((item) => item.id !== id && uses(item)) : uses(part),
  );
}

export function planAppPrivateAttachmentCleanup(
  document: LocalData,
  target: PersonalItemRef,
  rootUris: readonly string[] = [],
): AttachmentCleanupEntry[] {
  const roots = normalizedPrivateRoots(rootUris);
  const uris = new Set<string>();
  eachAttachment(requireItem(document, target), (uri) => uris.add(uri));
  // Addresses are told apart by their text, so two spellings of one file give two entries. Sorting
  // makes the order independent of where they stood in the record.
  return [...uris].sort().map((uri) => verdict(document, target, uri, roots));
}

function verdict(
  document: LocalData,
  target: PersonalItemRef,
  uri: string,
  roots: readonly PrivateRoot[],
): AttachmentCleanupEntry {
  const path = privatePath(uri);
  const root = path === null ? undefined : rootOf(path, roots);
  const entry = (status: AttachmentCleanupEntry['status']): AttachmentCleanupEntry => ({
    uri,
    status,
    privateRoot: root?.uri ?? null,
    reason: REASONS[status],
    requiresFilesystemRevalidation: true,
  });
  // The order decides which reason is given: a malformed address has no path to look up, and one
  // outside the roots is reported as such even if another record uses it. The search through the
  // document comes last, for files that could otherwise go.
  if (path === null) return entry('blocked_invalid_uri');
  if (!root) return entry('blocked_outside_private_roots');
  if (isUsedElsewhere(document, target, path)) return entry('blocked_still_referenced');
  return entry('eligible_after_filesystem_revalidation');
}

/** Deletes one file of the app's own; fails for anything else. */
export type DeletePrivateFile = (
  fileUri: string,
  rootUri: string,
) => Promise<{ status: 'deleted' | 'missing' }>;

export interface AttachmentCleanup {
  deleted: number;
  alreadyMissing: number;
  blockedUntouched: number;
}

/** Deletes the files that may go, one at a time. The document without their record must be saved before. */
export async function executePrivateAttachmentCleanup(
  entries: readonly AttachmentCleanupEntry[],
  deleteFile: DeletePrivateFile,
): Promise<AttachmentCleanup> {
  // Each entry raises one counter, so the three add up to the number of entries: deleted, blocked
  // and missing give 1, 1 and 1.
  const counts = { deleted: 0, alreadyMissing: 0, blockedUntouched: 0 };
  for (const { uri, status, privateRoot, requiresFilesystemRevalidation } of entries) {
    if (status !== 'eligible_after_filesystem_revalidation') {
      counts.blockedUntouched += 1;
      continue;
    }
    // Entries may come from elsewhere than the planning above, so what their type promises is
    // checked again before anything is deleted.
    if (!privateRoot || !requiresFilesystemRevalidation) {
      throw new Error('An eligible attachment is missing its required private-root validation.');
    }
    // Waiting here keeps to one file at a time. If it fails, the error goes to the caller in place
    // of the counts, files already deleted stay deleted, and later entries are not reached.
    const answer = await deleteFile(uri, privateRoot);
    if (answer.status === 'deleted') counts.deleted += 1;
    else if (answer.status === 'missing') counts.alreadyMissing += 1;
    else throw new Error('The native attachment cleanup returned an unsupported result.');
  }
  return counts;
}
