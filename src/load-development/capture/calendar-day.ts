import { isoTimeOrNull } from '../../shared/record-integrity';

/** Whether a text is "YYYY-MM-DD" and names a day that there is: the 29th of February only in leap years. */
export const isCalendarDay = (text: string): boolean => isoTimeOrNull(`${text}T00:00Z`) !== null;
