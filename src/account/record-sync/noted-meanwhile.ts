import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import { personalItemLabel } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { tellsOfPressure } from '../../records/charges/numbers/pressure-signs';
import type { LoadProfile } from '../../records/record-types';
import { formerRoundText, isOtherRound } from '../../records/rounds/former-recipes';
import type { NotedLine } from '../../records/rounds/noted-lines';
import { grouped } from '../../shared/grouped';
import { listed } from '../../shared/words';

/** The notes that one phone has written at a load while another one changed what that is made of. Each phone tells it when it first hears of it. */
export const notedMeanwhile = (
  kind: PersonalItemKind,
  own: readonly PersonalRecord[],
  kept: ReadonlyMap<string, PersonalRecord>,
  document: LocalData,
): string[] =>
  kind === 'load'
    ? (own as readonly LoadProfile[]).flatMap((before) => {
        const load = (kept.get(before.id) ?? before) as LoadProfile;
        const isKnown = ({ line }: NotedLine) =>
          !!before.notedLines?.some((known) => known.isMet && known.line === line);
        // Who cleaned the dies may have a tenth of a grain more since.
        const isTelling = (each: NotedLine) => tellsOfPressure(each.line) || isOtherRound(load, each);
        const news = (load.notedLines ?? []).filter(
          (each) => each.isMet && !isKnown(each) && isTelling(each),
        );
        if (news.length === 0) return [];
        const noted = [...grouped(news, (each) => formerRoundText(each, load))].map(
          ([rounds, lines]) => `${listed(lines.map(({ line }) => `“${line}”`))} was noted of ${rounds}`,
        );
        const name = personalItemLabel('load', { ...load }, document);
        return `“${name}” was changed on two phones. ${listed(noted)}, and it has ${formerRoundText(load, news[0]!)} now.`;
      })
    : [];
