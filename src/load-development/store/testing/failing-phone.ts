import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { nodeDatabases } from '../../../platform/database.node';
import {
  type DatabaseConnection,
  type LaterStatements,
  promised,
} from '../../../platform/database-connection';
import { quickConnection } from './quick-connection';

/** What goes wrong: one statement, before or after it took effect, alone or with the whole app. */
export interface Fault {
  statement: number;
  after: boolean;
  crash: boolean;
}

const NEVER: Fault = { statement: Number.POSITIVE_INFINITY, after: false, crash: false };

/** A phone with a real database file, on which any statement can fail. */
export function createFailingPhone() {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-store-'));
  const path = (name: string) => join(folder, name);
  let connection: DatabaseConnection | null = null;
  let statements = 0;

  function failing({ exec, run, first, all }: LaterStatements, fault: Fault): LaterStatements {
    const guard =
      <Given extends unknown[], Result>(call: (...given: Given) => Promise<Result>) =>
      async (...given: Given): Promise<Result> => {
        statements += 1;
        const error = new Error('disk I/O error');
        if (fault.crash && statements > fault.statement) throw error;
        if (statements !== fault.statement) return call(...given);
        if (fault.after) await call(...given);
        throw error;
      };
    return { exec: guard(exec), run: guard(run), first: guard(first), all: guard(all) };
  }

  return {
    copy: (from: string, to: string) => copyFileSync(path(from), path(to)),
    remove: (name: string) => rmSync(path(name), { force: true }),
    start(name: string, fault = NEVER): DatabaseConnection {
      connection = nodeDatabases(folder).open(name);
      statements = 0;
      return quickConnection(name, connection, failing(promised(connection), fault));
    },
    /** How many statements there were since the last start. */
    statements: () => statements,
    /** Ends the app. What no transaction finished is undone. */
    stop(): void {
      connection?.close();
      connection = null;
    },
    erase: () => rmSync(folder, { recursive: true, force: true }),
  };
}
