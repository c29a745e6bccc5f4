/*
 * Keeps an account's workspaces, each a row with a receipt and descriptors. The receipt holds ids
 * worked out of the owner and the phone's keys and never changes once stored; the descriptors hold
 * names and measures and may be replaced. `introduce` checks the body, works out the receipt, and
 * then inserts or updates the row in one statement. Commits read the stored scope back through
 * `scopeOf` to hold commands against it.
 */
import { deriveLoadDevelopmentOwnerId } from '../../src/account/development-session/owner-id';
import type { CabinetBootstrapReply, CommandScope } from '../../src/load-development/commands/envelope';
import {
  canonicalNumber,
  optionalText,
  record,
  text,
} from '../../src/load-development/commands/field-checks';
import { roundTo } from '../../src/shared/numbers';
import { sha256Text } from '../../src/shared/sha256';
import type { Stored } from '../../src/shared/stored-values';
import { MM_PER_INCH } from '../../src/shared/units';
import { uuidFrom } from '../../src/shared/uuid';
import { Refusal } from '../requests';
import type { Store } from '../store';
import { given } from './given';

const TABLE = `CREATE TABLE IF NOT EXISTS development_cabinets (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  workspace_id TEXT NOT NULL,
  receipt TEXT NOT NULL,
  descriptors TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  PRIMARY KEY (account_id, workspace_id)
)`;

/** A phone reads them all, however little lies in each. */
const MOST_CABINETS = 500;

/**
 * Zero is refused as well as anything below it, and so is NaN, because the test asks for what is
 * allowed.
 */
function positive(quantity: unknown, unit: string, label: string): number {
  const number = canonicalNumber(quantity, unit, label);
  if (number > 0) return number;
  throw new Error(`${label} must be positive.`);
}

/** What a phone says of a workspace, in the form in which other phones are told. */
function describe(body: Stored) {
  // The first field that doesn't fit throws, and `introduce` calls this before it touches the
  // table, so a bad body changes nothing.
  const rifle = record(body.rifle, 'The rifle');
  const projectile = record(body.projectile, 'The projectile');
  const profile = record(body.profile, 'The workspace');
  const projectileKey = text(body.clientProjectileKey, 'The projectile’s key');
  const { diameter } = projectile;
  // Only an explicit null counts as an unknown diameter and stays null; a missing one goes on to
  // the check. Inches become millimetres, and the rounding to six places below cuts off
  // floating-point tails: 0.308 in gives "7.8232".
  const diameterMm =
    diameter === null ? null : positive(diameter, 'in', 'The projectile’s diameter') * MM_PER_INCH;
  return {
    rifle: {
      clientKey: text(body.clientRifleKey, 'The rifle’s key'),
      name: text(rifle.nickname, 'The rifle’s name'),
      make: optionalText(rifle.manufacturer, 'The rifle’s maker') || null,
      model: optionalText(rifle.model, 'The rifle’s model') || null,
      caliber: text(rifle.chambering, 'The rifle’s chambering'),
    },
    projectile: {
      clientKey: projectileKey,
      stableId: projectileKey,
      version: 1,
      manufacturer: text(projectile.manufacturer, 'The projectile’s maker'),
      model: text(projectile.model, 'The projectile’s model'),
      weightGrains: String(positive(projectile.mass, 'gr', 'The projectile’s mass')),
      diameter: diameterMm && String(roundTo(diameterMm, 6)),
      partNumber: optionalText(projectile.partNumber, 'The projectile’s part number') || null,
    },
    profile: {
      name: text(profile.displayName, 'The workspace’s name'),
      notes: optionalText(profile.notes, 'The workspace’s notes'),
    },
  };
}

/** One rifle with one projectile: what all that is developed for them belongs to. */
export interface Cabinet {
  /**
   * Equal for equal owner and keys, which is how `introduce` recognises a workspace that it
   * already keeps.
   */
  receipt: CabinetBootstrapReply;
  descriptors: ReturnType<typeof describe>;
  createdAt: string;
  /**
   * Moves only when the descriptors change, not each time the workspace is sent.
   */
  updatedAt: string;
}

/**
 * The ids of a workspace are worked out of its owner and its keys. So they are the same each time it is asked for, also
 * from a server that was set up anew.
 */
function receiptOf(
  accountId: string,
  cabinetKey: string,
  { clientRifleKey, clientProjectileKey }: Stored,
): CabinetBootstrapReply {
  const ownerUserId = deriveLoadDevelopmentOwnerId(accountId);
  // Hashing a JSON list keeps the parts apart: ["a","bc"] and ["ab","c"] give different ids, where
  // joined text would not. The leading word separates ids that share a key. Changing a word, or
  // the order of the parts, would give every stored workspace new ids, and phones would no longer
  // find theirs. The rifle's id depends on the rifle's key alone, so workspaces with the same
  // rifle share it.
  const idOf = (...names: unknown[]) => uuidFrom(sha256Text(JSON.stringify([ownerUserId, ...names])), 5);
  return {
    scope: {
      ownerUserId,
      rifleId: idOf('rifle', clientRifleKey),
      projectileDefinitionId: idOf('projectile', clientRifleKey, clientProjectileKey),
      rifleProjectileProfileId: idOf('profile', cabinetKey),
      workspaceId: idOf('workspace', cabinetKey),
    },
    projectileDefinitionVersionId: idOf('projectile version', cabinetKey),
    rifleSetupVersionId: idOf('rifle setup', cabinetKey),
    rifleConfigurationEpochId: idOf('rifle epoch', cabinetKey),
    clientRifleKey: String(clientRifleKey),
    clientProjectileKey: String(clientProjectileKey),
  };
}

export function openCabinets({ database, now }: Store) {
  database.exec(TABLE);

  return (accountId: string) => {
    const list = (): Cabinet[] =>
      database
        .all('SELECT * FROM development_cabinets WHERE account_id = ? ORDER BY rowid', [accountId])
        .map((row) => ({
          receipt: JSON.parse(String(row.receipt)),
          descriptors: JSON.parse(String(row.descriptors)),
          createdAt: String(row.created_at),
          updatedAt: String(row.updated_at),
        }));

    return {
      list,

      // Null for a workspace that this account never introduced, even if another account has it.
      scopeOf(workspaceId: string): CommandScope | null {
        const sql = 'SELECT receipt FROM development_cabinets WHERE account_id = ? AND workspace_id = ?';
        const row = database.first(sql, [accountId, workspaceId]);
        return row && JSON.parse(String(row.receipt)).scope;
      },

      // The profile's id has no column of its own, so it is looked up inside the receipt's JSON.
      hasProfile: (profileId: string): boolean =>
        database.first(
          `SELECT 1 FROM development_cabinets
           WHERE account_id = ? AND receipt ->> '$.scope.rifleProjectileProfileId' = ?`,
          [accountId, profileId],
        ) !== null,

      /** Sent again, it brings the workspace's names up to date. */
      introduce(cabinetKey: string, body: Stored): CabinetBootstrapReply {
        const descriptors = given(() => describe(body));
        const receipt = receiptOf(accountId, cabinetKey, body);
        // The workspace itself is left out of the count, so a full account can still update what
        // it has: with 500 kept, sending one of them again counts 499 and passes, while a new one
        // counts 500 and is refused.
        const { count } = database.first(
          'SELECT count(*) AS count FROM development_cabinets WHERE account_id = ? AND workspace_id <> ?',
          [accountId, receipt.scope.workspaceId],
        )!;
        if (Number(count) >= MOST_CABINETS) {
          throw new Refusal(
            409,
            `The server keeps ${MOST_CABINETS} workspaces for an account, and you have them all.`,
          );
        }
        const time = new Date(now()).toISOString();
        // On the right of SET, `descriptors` still means the old value, so `updated_at` stays when
        // nothing differs. The WHERE lets the update through only if the receipt is the same. The
        // row is found by an id made of the workspace's key alone, so the same key with another
        // rifle or projectile key meets the row but not its receipt, and changes nothing.
        const { changes } = database.run(
          `INSERT INTO development_cabinets
           (account_id, workspace_id, receipt, descriptors, created_at, updated_at)
           VALUES (?1, ?2, ?3, ?4, ?5, ?5)
           ON CONFLICT DO UPDATE SET descriptors = ?4, updated_at = iif(descriptors = ?4, updated_at, ?5)
           WHERE receipt = ?3`,
          [accountId, receipt.scope.workspaceId, JSON.stringify(receipt), JSON.stringify(descriptors), time],
        );
        // An update to equal values still counts as a change, so zero can only mean that the
        // receipts differ.
        if (changes > 0) return receipt;
        throw new Refusal(409, 'This workspace belongs to another rifle and projectile.');
      },
    };
  };
}
