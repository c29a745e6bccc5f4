import { ask } from '../../core/asking';
import { voiceIn } from '../../core/busy';
import type { Core } from '../../core/core';
import { type AppPlace, onOtherPage } from '../../core/navigation';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { powderNames, powdersInUse } from '../../records/charges/published/names-of-parts';
import { saidElsewhere } from '../../records/charges/published/published-charges';
import { renamedParts } from '../../records/parts/part-names';
import { roundsNamedIn } from '../../reloading/batch/rounds-named';
import { isSameContent } from '../../shared/same-content';
import type { CabinetBullet } from '../workflow/plan-words';
import type { SyncDesk } from './desks/server/sync-desk';
import { tellCabinet } from './tell-cabinet';
import { tellChronograph } from './tell-chronograph';
import { tellFired } from './tell-fired';
import { tellVelocities } from './tell-velocities';
import type { Workbench } from './workbench';

/** A save that is over sooner is nothing to read about. */
const WORTH_SAYING_MS = 300;

/** The main screen says what is being saved, wherever the page is scrolled to. */
function tellBusy({ working, platform }: Core, workbench: Workbench): () => void {
  const say = voiceIn(working);
  let cancel = () => {};
  const stop = workbench.subscribe(({ busy }, before) => {
    if (busy === before.busy) return;
    cancel();
    if (busy === '') say(null);
    else cancel = platform.timers.after(WORTH_SAYING_MS, () => say(`${busy.toUpperCase()}…`));
  });
  return () => {
    stop();
    cancel();
    say(null);
  };
}

/** A failure stands on the app's line of news until something has succeeded. */
function tellProblems({ session }: Core, workbench: Workbench): () => void {
  let takeBack = () => {};
  const stop = workbench.subscribe((now, before) => {
    const problem = now.problem || now.openFailure;
    if (problem === (before.problem || before.openFailure)) return;
    takeBack();
    takeBack = problem ? session.report(problem) : () => {};
  });
  return () => {
    stop();
    takeBack();
  };
}

/** Nothing goes on in step until the owner has chosen, and the question may stand on another page, or further up. */
export function tellQuestion({ session }: Core, sync: SyncDesk): () => void {
  let takeBack = () => {};
  const stop = sync.subscribe(({ conflict }, before) => {
    if (conflict?.conflictId === before.conflict?.conflictId) return;
    takeBack();
    takeBack = conflict ? session.report(QUESTION) : () => {};
  });
  return () => {
    stop();
    takeBack();
  };
}

/** One line on a small phone. */
const QUESTION = 'Two phones differ: choose at the top of LOAD DEVELOPMENT.';

/**
 * A maximum that another phone has lowered a moment ago: whoever opens a page hears of it before they load, and whoever has saved a
 * charge right after.
 */
export function lookWhileInUse(
  { navigation, documents }: Pick<Core, 'navigation' | 'documents'>,
  { lookSoon }: Pick<SyncDesk, 'lookSoon'>,
): () => void {
  const stops = [
    onOtherPage(navigation, lookSoon),
    documents.subscribe(({ document: { loads, reloadBatches } }, { document: before }) => {
      if (loads !== before.loads || reloadBatches !== before.reloadBatches) lookSoon();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

interface Unsettled {
  /** What the screen shows may not be what is stored. */
  isUnread(): boolean;
  /** Something typed isn't saved. */
  isPending(): boolean;
}

/** What is unsettled is looked after before anything else. What is typed can wait, where its owner says so: it stays. */
export function keepHere(
  { navigation, alert, platform: { dialogs } }: Core,
  { isUnread, isPending }: Unsettled,
): () => void {
  const title = 'Keep your changes';
  const message =
    'Save the current plan or run and confirm any pending inputs before leaving Load Development. Nothing has been discarded.';

  function mayLeave(from: AppPlace, to: AppPlace, goOn: () => void): boolean {
    const isLeaving = from.tab === 'development' && to.tab !== 'development';
    if (!isLeaving || !(isUnread() || isPending())) return true;
    if (isUnread()) alert(title, message);
    else ask(dialogs, { title, message, confirm: 'SAVE LATER', cancel: 'STAY' }, () => leave(goOn));
    return false;
  }

  let release = navigation.guard(mayLeave);
  function leave(goOn: () => void): void {
    release();
    goOn();
    if (navigation.getState().tab !== 'development') navigation.setMenuOpen(false);
    release = navigation.guard(mayLeave);
  }
  return () => release();
}

/** One that a plan has brought into the cabinet says nothing new of its bullet. */
const bulletsOf = (loads: LocalData['loads']): CabinetBullet[] =>
  loads
    .filter((load) => isPersonalItemVisible(load) && !load.acceptedLoadProvenance)
    .map(({ id, rifleId, componentAttachments, bulletWeightGrains }) => ({
      rifleId,
      keys: [
        id,
        ...(componentAttachments ?? []).flatMap(({ role, componentId }) =>
          role === 'projectile' ? componentId : [],
        ),
      ],
      weightGrains: bulletWeightGrains,
    }));

const HEARD = ['rifles', 'loads', 'components', 'publishedCharges', 'confirmedChanges'] as const;

/**
 * What their owner says of the rifles decides for which plans they are. A load from elsewhere, or another phone, may bring a lower maximum
 * for them.
 */
export function tellWorkbench({ documents }: Pick<Core, 'documents'>, workbench: Workbench): () => void {
  // Words are read beside what is recorded then: no batch that is saved has the plans judged anew.
  const roundsNamed = (cartridge: string) => (words: string) =>
    roundsNamedIn(documents.latest(), { loadId: '' }, cartridge)(words);
  const tell = (document: LocalData) => {
    const { rifles, loads, components, publishedCharges, confirmedChanges } = document;
    const elsewhere = saidElsewhere(publishedCharges);
    const parts = renamedParts(components);
    const powders = powderNames(components);
    const inUse = powdersInUse({ components, loads });
    const bullets = bulletsOf(loads);
    const { snapshot } = workbench.getState();
    workbench.hear({
      rifles,
      answers: confirmedChanges,
      roundsNamed,
      parts: isSameContent(parts, snapshot.parts) ? snapshot.parts : parts,
      powders: isSameContent(powders, snapshot.powders) ? snapshot.powders : powders,
      powdersInUse: isSameContent(inUse, snapshot.powdersInUse) ? snapshot.powdersInUse : inUse,
      bullets: isSameContent(bullets, snapshot.bullets) ? snapshot.bullets : bullets,
      elsewhere: isSameContent(elsewhere, snapshot.elsewhere) ? snapshot.elsewhere : elsewhere,
    });
  };
  tell(documents.latest());
  return documents.subscribe(({ document }, { document: before }) => {
    const isSame = HEARD.every((part) => document[part] === before[part]);
    if (!isSame) tell(document);
  });
}

/** What the rest of the app hears of the workbench, until the function that this gives is called. */
export function tellApp(core: Core, workbench: Workbench): () => void {
  const stops = [
    tellBusy,
    tellProblems,
    tellWorkbench,
    tellCabinet,
    tellChronograph,
    tellVelocities,
    tellFired,
  ].map((tell) => tell(core, workbench));
  return () => {
    for (const stop of stops) stop();
  };
}
