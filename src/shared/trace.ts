const EVENT_LIMIT = 5000;

/** The only ids that reach the log: those this trace issued itself. */
const ID_PATTERNS = {
  repositoryId: /^repo-\d+$/,
  operationId: /^operation-\d+$/,
  handleId: /^handle-\d+$/,
  attemptId: /^attempt-\d+$/,
};

type IdMember = keyof typeof ID_PATTERNS;

export type TraceFields = { [Member in IdMember]?: unknown } & Record<string, unknown>;

/** One line of the log, with its members in the order they are written. */
interface StorageTraceEvent {
  phase: string;
  sequence: number;
  monotonicMs: number;
  repositoryId?: string;
  operationId?: string;
  handleId?: string;
  attemptId?: string;
  errorClass?: string;
  code?: string;
  frames?: string[];
}

const ERROR_CLASSES = new Set([
  'Error',
  'TypeError',
  'RangeError',
  'SyntaxError',
  'ReferenceError',
  'URIError',
  'AggregateError',
]);

const ERROR_CODES = new Set([
  'SQLITE_BUSY',
  'SQLITE_LOCKED',
  'SQLITE_CANTOPEN',
  'SQLITE_NOTADB',
  'SQLITE_IOERR',
  'SQLITE_CORRUPT',
  'SQLITE_MISUSE',
  'ETIMEDOUT',
  'ECONNABORTED',
  'ECONNREFUSED',
  'ECONNRESET',
  'ENETUNREACH',
  'EAI_AGAIN',
  'ERR_NETWORK',
]);

const STACK_FRAME = /^\s*at\s+(?:([A-Za-z_$][\w$.[\]<>]*)\s+\()?.*:(\d+):(\d+)\)?\s*$/;

const monotonicNow = (): number => globalThis.performance?.now?.() ?? Date.now();
const originMs = monotonicNow();
let eventCount = 0;
let idCount = 0;
const objectIds = new WeakMap<object, string>();

/**
 * Writes one line about a storage or connected operation to the device log. The log can be read by others, so a
 * line never carries a message, a record, an account, a path or an address.
 */
export function storageTrace(phase: string, fields: TraceFields = {}, error?: unknown): void {
  if (eventCount >= EVENT_LIMIT) return;
  eventCount += 1;
  try {
    const event: StorageTraceEvent = {
      phase,
      sequence: eventCount,
      monotonicMs: Math.max(0, Math.floor(monotonicNow() - originMs)),
      ...safeFields(fields),
      ...(error === undefined ? {} : safeError(error)),
    };
    console.warn(`TV_DIAG ${JSON.stringify(event)}`);
  } catch {
    // A diagnosis must never fail the work it describes.
  }
}

/** Traces the operation's start and its end, and passes on its result or its very failure. */
export async function storageTraceAsync<Result>(
  startPhase: string,
  completePhase: string,
  failPhase: string,
  fields: TraceFields,
  operation: () => Promise<Result>,
): Promise<Result> {
  storageTrace(startPhase, fields);
  try {
    const result = await operation();
    storageTrace(completePhase, fields);
    return result;
  } catch (error) {
    storageTrace(failPhase, fields, error);
    throw error;
  }
}

export function storageTraceId(prefix: string): string {
  idCount += 1;
  return `${prefix}-${idCount}`;
}

/** The same object keeps its first id for life. */
export function storageTraceObjectId(object: object, prefix: string): string {
  const id = objectIds.get(object) ?? storageTraceId(prefix);
  objectIds.set(object, id);
  return id;
}

function safeFields(fields: TraceFields): Partial<StorageTraceEvent> {
  const safe: Partial<StorageTraceEvent> = {};
  for (const [member, pattern] of Object.entries(ID_PATTERNS) as [IdMember, RegExp][]) {
    const id = fields[member];
    if (typeof id === 'string' && pattern.test(id)) safe[member] = id;
  }
  return safe;
}

function safeError(error: unknown): Partial<StorageTraceEvent> {
  if (!(error instanceof Error)) return { errorClass: 'Error' };
  const { code } = error as { code?: unknown };
  const frames = stackFrames(error.stack);
  return {
    errorClass: ERROR_CLASSES.has(error.name) ? error.name : 'Error',
    ...(typeof code === 'string' && ERROR_CODES.has(code) ? { code } : {}),
    ...(frames.length > 0 ? { frames } : {}),
  };
}

/** The first line carries the message: it is never read. */
function stackFrames(stack: unknown): string[] {
  if (typeof stack !== 'string') return [];
  const frames: string[] = [];
  for (const line of stack.split(/\r?\n/, 4).slice(1)) {
    const [, symbol = 'anonymous', row, column] = STACK_FRAME.exec(line) ?? [];
    if (row) frames.push(`${symbol}:${row}:${column}`);
  }
  return frames;
}
