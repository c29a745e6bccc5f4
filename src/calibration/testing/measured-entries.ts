import { FIRST_ENTRIES, type ResultEntries } from '../shots/entry/result-entries';

/** The result of a group that was measured, dead centre until a test says otherwise. */
export const MEASURED: ResultEntries = { ...FIRST_ENTRIES, shotCount: '3' };
