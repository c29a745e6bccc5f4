import type { DatabaseConnection } from '../../platform/database';
import { normalizeConfiguredApiUrl } from '../../shared/server-address';
import { membersOf, textOf } from '../../shared/stored-values';
import { ownerNames } from '../owner-addresses';
import { ACCOUNT_LOCAL_DATA_PREFIX, earlyKey } from './stored-keys';

const OTHERS =
  'SELECT key, updated_at FROM kv_store WHERE key BETWEEN ? AND ? AND key <> ? ORDER BY updated_at DESC';
/** A long document lies a level deeper: its lists are in other rows. */
const SETTINGS =
  "SELECT coalesce(json_extract(value, '$.settings'), json_extract(value, '$.document.settings')) AS settings FROM kv_store WHERE key = ?";
const IS_UNSENT =
  "SELECT coalesce(json_extract(value, '$.pendingSync'), json_extract(value, '$.document.pendingSync')) AS unsent FROM kv_store WHERE key = ?";

/** The document of another account on this phone. */
export interface OtherAccount {
  key: string;
  accountId: string;
  writtenAt: string;
}

export interface DocumentOwner {
  /** The e-mail addresses that the account had, the last one first. */
  emails: readonly string[];
  serverAddress: string;
}

/** Whose documents lie on this phone, told without reading years of records. */
export function createAccountsOnPhone(
  database: () => DatabaseConnection,
  readNote: (key: string) => string | null,
) {
  /** The documents of the other accounts on this phone, the one written last first. */
  function otherAccounts(ownKey: string | null): OtherAccount[] {
    const end = `${ACCOUNT_LOCAL_DATA_PREFIX}\uffff`;
    return database()
      .all(OTHERS, [ACCOUNT_LOCAL_DATA_PREFIX, end, ownKey ?? ''])
      .map((row) => {
        const key = textOf(row.key);
        const accountId = decodeURIComponent(key.slice(ACCOUNT_LOCAL_DATA_PREFIX.length));
        return { key, accountId, writtenAt: textOf(row.updated_at) };
      });
  }

  /** Whose document it is, without reading years of records; nobody's when it is damaged. */
  function ownerOf(key: string): DocumentOwner {
    let settings: Record<string, unknown> = {};
    try {
      settings = membersOf(JSON.parse(textOf(database().first(SETTINGS, [key])?.settings) || '{}'));
    } catch {}
    const serverAddress = normalizeConfiguredApiUrl(textOf(settings.serverAddress));
    return { emails: ownerNames(settings), serverAddress };
  }

  /** Whether its server may lack something of the document; not for a damaged one, of which nobody knows. */
  function isUnsent(key: string): boolean {
    try {
      return readNote(earlyKey(key)) !== null || database().first(IS_UNSENT, [key])?.unsent === 1;
    } catch {
      return false;
    }
  }

  return { otherAccounts, ownerOf, isUnsent };
}
