import { membersOf, textOf } from '../../shared/stored-values';
import { type Driven, formerRoundText } from './former-recipes';

// Rounds wait in their boxes while their load is changed, and keep what they were loaded with. From which box measured ones came, only
// their owner knows.

/** A batch, as far as it decides how fast its rounds are. */
export interface Box extends Driven {
  id: string;
  name: string;
  /** Nobody has written down how much powder is in them: it is what their load had then. */
  isChargeOfLoad?: true;
}

/** Said wherever rounds are told with a charge that is only their load's. */
export const BY_LOAD = '(not recorded, as its load had)';

/** A box to choose from, with what is in it beside other rounds. */
export const boxText = (box: Box, others: Driven): string =>
  [`${box.name}: ${formerRoundText(box, others)}`, box.isChargeOfLoad && BY_LOAD].filter(Boolean).join(' ');

/** What somebody has said of measured rounds: their box, that they had what their load had then, or that nobody knows. */
export type FromBox = Box | 'load' | 'unknown';

/** Whoever sees such rounds offered sees where they came from; empty where nobody has named a box. */
export const nameOfBox = ({ fromBox }: { fromBox?: unknown }): string => textOf(membersOf(fromBox).name);
