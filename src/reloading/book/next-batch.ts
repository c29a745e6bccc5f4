import { ask } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { askWhetherSame } from '../../records/forms/next-record';
import { asCalledNow } from '../../records/parts/part-names';
import type { LoadProfile } from '../../records/record-types';
import { localDateOnly } from '../../shared/times';
import { weighed } from '../../shared/units';
import { counted } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { appendIndividualRoundsPage } from '../batch/create-batch';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { knownForHeld } from '../batch/known-rounds';
import { type LoadedWith, partsInRounds, partsOf } from '../batch/loaded-with';
import { hasImportedReloadEvidence } from '../batch/manual-entry';
import { differences, isSameRecipe, recipeOf } from '../batch/seen-recipe';
import { recordBatchOf } from '../batch/stored-batches';
import { chargeDoubt } from '../editor/charge-of-rounds';
import type { BatchEditorState } from '../editor/editor-state';
import { ENTRY_HEADER, ENTRY_REFERENCES, entryValueInput } from '../editor/entry-form';
import { type BatchInput, pageInWork, placeKey, referenceInputs, valueInputs } from '../editor/inputs';
import { nameOfBatch } from './card-texts';
import { newWorksheetBatch } from './new-batch';

// Whoever finds a saved batch still on the screen may type the next one over it: whether it is, and what goes along with it.

type TypedOver = Pick<BatchEditorState, 'batch' | 'entered' | 'hasStayed' | 'held'>;

const valuesOf = (batch: ReloadRecordBatch) => valueInputs(batch, entryValueInput);
const inputsOf = (batch: ReloadRecordBatch) => [
  ...ENTRY_HEADER,
  ...valuesOf(batch),
  ...referenceInputs(batch, ENTRY_REFERENCES),
];

/** Where something was typed since the save, also where that is what stood there. */
const typedKeys = (saved: ReloadRecordBatch, { batch, entered }: TypedOver): Set<string> =>
  new Set(
    inputsOf(batch).flatMap(({ key, load }) => (entered.has(key) || load(batch) !== load(saved) ? key : [])),
  );

const CHARGE_ON_SHEET = placeKey(null, POWDER_CHARGE_KEY);

/** Nobody corrects more of a batch at once: another one may have no name, or the same. */
const MOST_CORRECTED = 2;

/**
 * Whether the saved batch would give way to what seems to be the next. Whoever opened it may give it another name, or correct a few
 * values; with both, it may as well be the next one. Whoever finds it still there after a save corrects one thing at a time. One that
 * came from a photo gets its values only now.
 */
export function isNextBatch(saved: ReloadRecordBatch, typedOver: TypedOver): boolean {
  if (hasImportedReloadEvidence(saved)) return false;
  const { batch, hasStayed } = typedOver;
  const isMoved = saved.loadId !== batch.loadId;
  const typed = typedKeys(saved, typedOver);
  if (saved.lot && batch.lot && saved.lot !== batch.lot) return hasStayed || isMoved || typed.size > 1;
  const isReplaced = ({ key, load }: BatchInput) =>
    typed.has(key) && load(saved) !== '' && load(batch) !== '';
  // Another load has another charge, and the sheet's follows that of the batch.
  const isFollowing = ({ key }: BatchInput) =>
    key === CHARGE_ON_SHEET || (isMoved && key === 'powderChargeGrains');
  const [ofBatch, measured] = [ENTRY_HEADER, valuesOf(batch)].map((inputs) =>
    inputs.filter((input) => isReplaced(input) && !isFollowing(input)),
  );
  const replaced = ofBatch!.length + (measured!.length > 0 ? 1 : 0) + (isMoved ? 1 : 0);
  return replaced > (hasStayed ? 1 : MOST_CORRECTED);
}

/** What all rounds have stands beside the name, in full sight: left as it is, it is meant. */
const MEANT = ['lot', 'intendedRoundCount'];
const CHARGE = ['powderChargeGrains', CHARGE_ON_SHEET];

const placeOf = (key: string): string => key.split(' ', 1)[0]!;

/** What stands in the form because it was typed for the saved batch, and may be true of the next one or not. */
function leftStanding(batch: ReloadRecordBatch, typed: ReadonlySet<string>): BatchInput[] {
  // Rounds of which nothing was typed are the saved batch's, and each sheet of paper has a number of its own.
  const places = new Set([CHARGE_ON_SHEET, ...typed].map(placeOf));
  const values = valuesOf(batch).filter(({ key }) => places.has(placeOf(key)));
  const isAsked = ({ key, load }: BatchInput) =>
    ![...MEANT, ...CHARGE, ...typed, 'handwrittenBatchNumber'].includes(key) && load(batch) !== '';
  const isToday = ({ key }: BatchInput) => key === 'loadedAt' && batch.loadedAt === localDateOnly();
  return [...ENTRY_HEADER, ...values].filter((input) => isAsked(input) && !isToday(input));
}

const MOST_TOLD = 5;

function leftStandingText(saved: ReloadRecordBatch, left: readonly BatchInput[]): string {
  const values = left.map(({ label, load }) => `${label}: ${load(saved)}`);
  const more = values.length > MOST_TOLD ? [`and ${counted(values.length - MOST_TOLD, 'more value')}`] : [];
  const date = left.some(({ key }) => key === 'loadedAt') ? ' If not, it gets today’s date.' : '';
  return [
    `You entered this for “${nameOfBatch(saved)}”:`,
    ...values.slice(0, MOST_TOLD),
    ...more,
    `Is it true of the new one, too?${date}`,
  ].join('\n');
}

interface Ports {
  document: LocalData;
  dialogs: Pick<Dialogs, 'show'>;
}

/**
 * What is in the next rounds. Of a load that says something else by now than the saved ones have, only the owner knows. `ofLoad` is given
 * where the load's recipe is in them, with its charge.
 */
function settleRounds(
  saved: ReloadBatchRow,
  { batch, held }: TypedOver,
  isChargeTyped: boolean,
  { document, dialogs }: Ports,
  goOnWith: (rounds: LoadedWith, ofLoad?: LoadProfile) => void,
): void {
  const load = document.loads.find(({ id }) => id === batch.loadId);
  const rounds = held ? partsOf(held.recipe) : partsInRounds(saved, load);
  // Cases are changed from batch to batch.
  const toldOf = (parts: LoadedWith, grains: number | null) =>
    recipeOf({ ...parts, powderChargeGrains: isChargeTyped ? 0 : grains, brass: '' });
  if (!load || held || isSameRecipe(toldOf(asCalledNow(rounds, load), 0), toldOf(load, 0))) {
    goOnWith(rounds);
    return;
  }
  const [former, now] = differences(
    toldOf(asCalledNow(rounds, load), batch.powderChargeGrains),
    toldOf(load, load.powderChargeGrains),
  );
  /** A charge that was typed beside the former powder has been judged by that. */
  function takeLoads(load: LoadProfile) {
    const goOn = () => goOnWith(partsOf(load), load);
    const grains = isChargeTyped ? (batch.powderChargeGrains ?? 0) : 0;
    const known = knownForHeld({ id: batch.id, loadId: load.id, ...partsOf(load) }, document);
    const doubt = grains ? chargeDoubt(grains, known, null) : undefined;
    if (!doubt) goOn();
    else {
      const confirm = `YES, ${weighed(grains).toUpperCase()}`;
      ask(dialogs, { title: 'Is the charge right?', message: doubt.message, confirm }, goOn);
    }
  }
  const name = nameOfBatch(recordBatchOf(saved)!);
  dialogs.show({
    title: 'What is in the new rounds?',
    message: `“${name}” was loaded with ${former || 'no such part'}, and the load says ${now || 'nothing'} by now.`,
    dismissable: true,
    buttons: [
      { label: 'WHAT THE LOAD SAYS', onPress: () => takeLoads(load) },
      { label: `THE SAME AS IN ${name.toUpperCase()}`, onPress: () => goOnWith(rounds) },
    ],
  });
}

/** Makes a new batch of all that was typed over the saved one, once the owner has said what else of that holds for both. */
export function settleNextBatch(
  row: ReloadBatchRow,
  typedOver: TypedOver,
  ports: Ports,
  goOnWith: (next: ReloadRecordBatch, rounds: LoadedWith) => void,
): void {
  const { batch } = typedOver;
  const saved = recordBatchOf(row)!;
  const typed = typedKeys(saved, typedOver);
  const left = leftStanding(batch, typed);
  settleRounds(row, typedOver, typed.has('powderChargeGrains'), ports, (rounds, ofLoad) => {
    const meant = ofLoad ? MEANT : [...MEANT, ...CHARGE];
    function goOn(holding: readonly BatchInput[]) {
      const kept = new Set([...meant, ...typed, ...holding.map(({ key }) => key)]);
      const begun = newWorksheetBatch({ id: batch.loadId }, ofLoad ?? batch, batch.template);
      const paged = batch.pages.slice(1).reduce((next) => appendIndividualRoundsPage(next), begun);
      const next = inputsOf(batch)
        .filter(({ key }) => kept.has(key))
        .reduce((entering, { enter, load }) => enter(entering, load(batch)), paged);
      goOnWith({ ...next, pages: next.pages.slice(0, pageInWork(next)) }, rounds);
    }
    if (left.length === 0) goOn([]);
    else askWhetherSame(ports.dialogs, leftStandingText(saved, left), (isSame) => goOn(isSame ? left : []));
  });
}
