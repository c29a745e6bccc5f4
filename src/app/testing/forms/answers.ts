import type { DialogRequest } from '../../../platform/dialogs';
import type { Desk } from './desk';
import { DELETED_MEANWHILE, DOUBT } from './form-words';
import { inRounds } from './ledger';
import { beginAnswer, giveUp, type Work } from './work';

/** Answers what is asked. False: the person stays with what they were at. */
export type Answer = (work?: Work) => Promise<boolean>;

/** What holds only for the cartridge that it was found out with. */
const OF_CARTRIDGE = ['charge', 'velocity', 'brass'];

/** What may only have been true of the stored record, and how the question about it calls that. */
const TOLD_OF_FORMER: readonly (readonly [key: string, told: string])[] = [
  ['velocity', 'a muzzle velocity of'],
  ['zero', 'a zero of'],
  ['partNumber', 'the part number'],
  ['makeModel', 'the make and model'],
  ['notes', 'the notes “'],
  ['notes', 'what the app has noted there'],
  ['notes', 'Batch notes: '],
  ['category', 'the type “'],
  ['make', 'the make “'],
  ['model', 'the model “'],
  ['scope', 'the scope “'],
  ['powder', 'the powder “'],
  ['primer', 'the primer “'],
  ['brass', 'the brass “'],
  ['barrel', 'a barrel of '],
  ['twist', 'a twist of '],
  ['coal', 'COAL (mm): '],
  ['caseLength', 'Case length (mm): '],
];
const askedOfNew = (message = ''): string[] =>
  TOLD_OF_FORMER.flatMap(([key, told]) => (message.includes(told) ? key : []));

const SAME_FOR_NEW = 'The same for the new one?';
const ASKS_WHETHER_IT_HOLDS = /^(Measured with|Worked up for) /;

/** What one press has led to, from its first question to the last. */
interface Talk {
  /** What the person is at, as far as they are asked because of that. */
  work?: Work;
  /** They said that the new load is for the barrel that its rifle has now. */
  isForNow: boolean;
}

/** False: the person stays where they are. */
type Reply = (asked: DialogRequest, talk: Talk) => Promise<unknown>;

/** How the person answers whatever the app asks in a dialog. */
export function createAnswers(
  { pick, chance, ledger, phone, isOn, tell, drop, book }: Desk,
  saving: () => Record<'save' | 'answerField', (work: Work) => Promise<void>> & {
    isOtherUsed(work: Work): boolean;
  },
): Answer {
  async function say(label: string): Promise<void> {
    tell(label);
    await phone().answer(label);
  }
  const choicesOf = ({ buttons }: DialogRequest) => buttons!.filter(({ look }) => look !== 'cancel');
  /** A tool and its settings share a page: who gives one up says which. */
  const guardedBy = ({ work }: Talk) =>
    work ?? phone().works.find(({ kind, isGuarded }) => isGuarded && isOn(kind));

  const changeOrAdd: Reply = (_, { work }) =>
    phone().answer(work?.id === null ? 'ADD A NEW ONE' : 'CHANGE IT');

  const sayNewRounds: Reply = async ({ buttons }, { work }) => {
    const { label } = pick(buttons!)!;
    if (work) work.ofLoad = label === 'WHAT THE LOAD SAYS' ? inRounds(ledger.get(work.owner)!) : {};
    await say(label);
  };

  const sayWhetherOneBullet: Reply = async ({ message, buttons }, { work }) => {
    // The last one says that it weighs what was recorded, whatever its name tells.
    await phone().answer(work?.id === null ? 'ANOTHER BULLET' : buttons!.at(-1)!.label);
    const [, former, bullet] = /with “(.+?)”\. If “(.+?)” is/.exec(message ?? '') ?? [];
    if (work?.kind === 'load' && work.id && former && bullet) work.renamed = [former, bullet];
  };

  /** All that they call otherwise there is another one. */
  const sayOtherPart: Reply = ({ buttons }) =>
    phone().answer(buttons!.find(({ label }) => label.startsWith('ANOTHER '))!.label);

  /** Whether what stands in the form is true of the new record, too. */
  const sayWhatHolds: Reply = async ({ title, message, buttons }, { work, isForNow }) => {
    const look = buttons!.length > 2 && chance(0.3) ? buttons!.at(1) : undefined;
    // Without its type, no tool can be saved.
    const isKept = look !== undefined || chance(0.5) || message?.includes('the type “') === true;
    await say((look ?? buttons!.at(isKept ? -1 : 0)!).label);
    if (!work) return;
    // What else is asked of a new record has nothing to do with the barrel that it was said to be for.
    const isOfBarrel = isForNow && title !== SAME_FOR_NEW;
    const isOfCartridge = isOfBarrel || title.startsWith('Worked up for');
    beginAnswer(work, title);
    work.isOfToday = !isKept && message?.includes('Date loaded: ');
    if (look) work.isToSave = true;
    else if (!isKept) {
      const givenUp = giveUp(work, isOfCartridge ? OF_CARTRIDGE : askedOfNew(message));
      if (isOfBarrel) work.toEnter = givenUp;
    } else if (isOfBarrel) {
      // What stood there before they typed was never in question.
      const untouched = OF_CARTRIDGE.filter((key) => !(key in work.typed));
      giveUp(work, untouched);
    }
  };

  const sayWhichCartridge: Reply = async ({ buttons }, talk) => {
    talk.isForNow = chance(0.5);
    await say(buttons!.at(talk.isForNow ? -2 : -1)!.label);
    const { work, isForNow } = talk;
    if (!work) return;
    work.isBarrelSaid = true;
    if (!isForNow) return;
    work.barrel = ledger.barrelOf(work.owner);
    const areTheyAsked = ASKS_WHETHER_IT_HOLDS.test(phone().question()?.title ?? '');
    if (!areTheyAsked) work.toEnter = giveUp(work, OF_CARTRIDGE);
  };

  const sayWhetherChanged: Reply = async (asked, { work }) => {
    const { label } = pick(choicesOf(asked))!;
    if (work) work.isRenamed = label !== 'IT WAS CHANGED';
    await say(label);
  };

  const sayWhetherWrong: Reply = async (asked, talk) => {
    const choices = choicesOf(asked);
    const { label } = pick(choices)!;
    const guarded = guardedBy(talk);
    if (guarded) guarded.wasWrong = label !== choices[0]!.label;
    await say(label);
  };

  const sayWhichBarrel: Reply = async ({ title, buttons }, { work }) => {
    const areLoadsBack = chance(0.5);
    const { label } = buttons!.at(areLoadsBack ? -1 : -2)!;
    tell(`${title} ${label}`);
    if (work) work.areLoadsBack = areLoadsBack;
    await phone().answer(label);
  };

  const leaveForm: Reply = async ({ title, buttons }, talk) => {
    const guarded = guardedBy(talk);
    const { label } = pick(buttons!)!;
    tell(`${title} ${label}`);
    await phone().answer(label);
    if (label === 'KEEP EDITING') return false;
    if (!guarded) return true;
    if (label === 'DISCARD CHANGES') {
      drop(guarded);
      return true;
    }
    await answer(guarded);
    const asks = () => phone().sees(DOUBT) && isOn(guarded.kind);
    // Whoever answers all that the form asks gets where they wanted to go.
    while (asks() && !guarded.toEnter && !guarded.isToSave && chance(0.8))
      await saving().answerField(guarded);
    if (asks() || guarded.toEnter || guarded.isToSave || phone().reads(DELETED_MEANWHILE)) {
      // The form is still there, and asks beneath a field, or tells what has become of its record.
      await saving().save(guarded);
      return false;
    }
    // On the way elsewhere, only a new record comes into use, as it would on its page.
    await book(guarded, guarded.id === null && !saving().isOtherUsed(guarded));
    return true;
  };

  const goOn: Reply = async ({ title, buttons }) => {
    const label = buttons?.at(-1)?.label ?? '';
    tell(`${title} ${label}`);
    await phone().answer(label);
  };

  const REPLIES: Readonly<Record<string, Reply>> = {
    'Change it, or add a new one?': changeOrAdd,
    'What is in the new rounds?': sayNewRounds,
    'The same bullet?': sayWhetherOneBullet,
    'The same powder?': sayOtherPart,
    'The same primer?': sayOtherPart,
    [SAME_FOR_NEW]: sayWhatHolds,
    'For which cartridge?': sayWhichCartridge,
    'Was this rifle changed?': sayWhetherChanged,
    'Was this load changed?': sayWhetherWrong,
    'What is in these rounds?': sayWhetherWrong,
    'For which barrel?': sayWhichBarrel,
    'Save your changes?': leaveForm,
    'Discard unsaved changes?': leaveForm,
  };
  function replyTo({ title }: DialogRequest, { work }: Talk): Reply {
    if (work && ASKS_WHETHER_IT_HOLDS.test(title)) return sayWhatHolds;
    return REPLIES[title] ?? (work && /^Change “/.test(title) ? changeOrAdd : goOn);
  }

  async function answer(work?: Work): Promise<boolean> {
    const talk: Talk = { work, isForNow: false };
    for (let asked = phone().question(); asked; asked = phone().question()) {
      if ((await replyTo(asked, talk)(asked, talk)) === false) return false;
    }
    return true;
  }
  return answer;
}
