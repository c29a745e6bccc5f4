import { createOtherBoxes } from '../../cabinet/other-boxes';
import type { Core } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import { mayBeFiredIn } from '../../records/cartridges/load-fit';
import { saidElsewhere } from '../../records/charges/published/published-charges';
import { createWarnedRounds } from '../../records/charges/warned-rounds';
import { cautionsOfRuns, createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { remembered, rememberedText } from '../../shared/remembered';
import { allBoxesAbove, boxesLoaded, heldInBox } from '../workflow/shelf';
import { whereFired } from '../workflow/where-fired';
import type { Stages } from './desks/stages';
import type { BenchSnapshot } from './place';
import type { Workbench } from './workbench';

/** A search reads them with every key. */
const boxesIn = remembered(boxesLoaded);

/** Where somebody fires, they are asked for with every change. */
const aboveIn = remembered((snapshot: BenchSnapshot) =>
  allBoxesAbove(snapshot).map(({ run, loadedBy, lines, danger }) => {
    const rifle = snapshot.profiles.find(({ id }) => id === loadedBy.rifleProjectileProfileId)?.rifle;
    return {
      madeFor: { rifleId: rifle?.id ?? '', cartridge: rifle?.calibre ?? '' },
      id: run.id,
      plan: loadedBy.title,
      lines,
      danger,
    };
  }),
);

/** The same where a rifle may fire them that takes less than the one that they were planned for. */
const aboveWhereFired = remembered((snapshot: BenchSnapshot) =>
  rememberedText((rifleId) => aboveIn(whereFired(snapshot, rifleId))),
);

const TOLD = ['developmentBatches', 'runs', 'revisions', 'profiles'] as const;

/** Whoever searches their records finds the boxes of load development as well, and whoever fires is warned of them. */
export function tellBoxes(
  { navigation, subject }: Pick<Core, 'navigation' | 'subject'>,
  { workbench, stages }: { workbench: Workbench; stages: Pick<Stages, 'openRun'> },
): () => void {
  const told = subject(createOtherBoxes);
  const above = subject(createRunBoxes);
  const warned = subject(createWarnedRounds);
  const open = (runId: string) => {
    const run = workbench.getState().snapshot.runs.find(({ id }) => id === runId);
    navigation.goTo({ tab: 'development' }, () => run && void stages.openRun(run, 'ammunition'));
  };
  // Nothing is told before the first change: the workbench may open while the screens are drawn.
  const stop = workbench.subscribe(({ snapshot }, { snapshot: before }) => {
    const isSame = TOLD.every((list) => snapshot[list] === before[list]);
    if (!isSame) told.setState({ boxes: () => boxesIn(snapshot), open });
    if (snapshot === before) return;
    const beside = ({ publishedCharges }: LocalData): BenchSnapshot => ({
      ...snapshot,
      elsewhere: saidElsewhere(publishedCharges),
    });
    warned.setState({
      runs: {
        above: (document) => allBoxesAbove(beside(document)).flatMap(({ held }) => held),
        now: (id, document) => heldInBox(id, beside(document)),
        open(id) {
          const box = snapshot.developmentBatches.find((each) => each.id === id);
          if (box?.runId) open(box.runId);
        },
        savePowder(ids, powder) {
          workbench.standBy(powder);
          void workbench.do.sayPowder(ids, powder);
        },
      },
    });
    above.setState({
      open,
      cautionsFor(inUse) {
        const isFitting = mayBeFiredIn(inUse, snapshot.rifles ?? []);
        return cautionsOfRuns(
          aboveWhereFired(snapshot)(inUse.rifleId).filter(({ madeFor }) => isFitting(madeFor)),
        );
      },
    });
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
    above.setState(above.getInitialState());
    warned.setState({ runs: warned.getInitialState().runs });
  };
}
