import type { World } from '../../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { LocalData } from '../../../document/local-data';
import type { DialogRequest } from '../../../platform/dialogs';
import type { RifleProfile } from '../../../records/record-types';
import { settleRifle } from '../../../records/rifle/settle-rifle';
import { nowIso } from '../../../shared/times';
import { BARRELS } from './first-record';
import type { Happening, Memory } from './memory';
import type { Phones } from './phones';
import { anglesOf, type Physics } from './physics';

/** What a rifle's record says of a barrel. */
interface Told {
  barrelLengthMm: number;
  twistInches: number;
  part?: string;
}

interface OwnBarrel {
  told: Told;
  physics: Parameters<Physics['mount']>[0];
}

const IS_ANOTHER = ['IT WAS CHANGED', 'IT IS A NEW ONE', 'IT IS A NEWER ONE', 'THE FORMER ONE', 'IT WAS OFF'];
const IS_THE_SAME = [
  'ONLY THE RECORD WAS WRONG',
  'IT WAS ALWAYS ON',
  'IT IS THAT ONE',
  'STILL THE SAME',
  // Than the one before, which may have been as long.
  'IT IS ANOTHER ONE',
];

/** The barrels of a rifle, and when its owner tells of them. */
export function createBarrels(
  { pick, between, chance }: World,
  physics: Physics,
  phones: Phones,
  memory: Memory,
  { id: rifleId, barrelLengthMm, twistInches }: RifleProfile,
  tell: (what: string) => void,
) {
  const barrels: OwnBarrel[] = [
    {
      told: { barrelLengthMm, twistInches },
      physics: { fasterFps: 0, besideMoa: { elevation: 0, wind: 0 } },
    },
  ];
  /** By length, twist or name: an owner does it always alike. */
  const wayToTell = between(0, 2);
  let on = 0;
  /** What happened to the zero with it, until somebody tells a phone. */
  let untold: Happening | undefined;

  /** Bought after the others, and so unlike them. */
  function buy(): void {
    const [{ told }] = barrels as [OwnBarrel];
    const waysToTell: readonly Told[] = [
      { ...told, barrelLengthMm: told.barrelLengthMm - 60 * barrels.length },
      { ...told, twistInches: told.twistInches - 0.5 * barrels.length },
      { ...told, part: BARRELS[barrels.length - 1] },
    ];
    const fasterFps = between(25, 70) * pick([-1, 1])!;
    const besideMoa = anglesOf(() => between(-1, 1));
    barrels.push({ told: waysToTell[wayToTell]!, physics: { fasterFps, besideMoa } });
  }

  /** Types what the record is to say, and answers what is asked. */
  function save({ part, ...told }: Told, answers: readonly string[]): void {
    const document = phones.document();
    const stored = document.rifles.find(({ id }) => id === rifleId)!;
    const others = stored.componentAttachments.filter(({ role }) => role !== 'barrel');
    const own = part ? [{ componentId: part, role: 'barrel', attachedAt: nowIso() }] : [];
    const edited = { ...told, componentAttachments: [...others, ...own] };
    const show = ({ title, buttons }: DialogRequest) => {
      const button = buttons?.find(({ label }) => answers.includes(label));
      if (!button) throw new Error(`“${title}” has no true answer.`);
      button.onPress?.();
    };
    settleRifle({ show }, document, { ...stored, ...edited }, (settled) =>
      phones.change((now) => withRifle(settled(now), rifleId, { ...edited, updatedAt: nowIso() })),
    );
  }

  function tellOfIt(isAtOnce = false): void {
    if (!untold || !memory.knowsRifles()) return;
    // What was shot meanwhile is kept with the former barrel, and misleads whoever has that again.
    if (isAtOnce) memory.learns(untold);
    untold = undefined;
    const { told } = barrels[on]!;
    save(told, IS_ANOTHER);
    memory.hears({ what: 'barrel', barrel: on });
    memory.hears({ what: 'remounted' });
    tell(`tells of the barrel: ${JSON.stringify(told)}`);
  }

  return {
    on: () => on,
    tellOfIt: () => tellOfIt(),
    /** A new barrel, or a former one. */
    change(): void {
      if (untold) return;
      if (barrels.length === 1 || (barrels.length <= BARRELS.length && chance(0.6))) buy();
      const next = pick([...barrels.keys()].filter((each) => each !== on))!;
      on = next;
      physics.mount(barrels[on]!.physics);
      physics.turnScales(anglesOf(() => between(-3, 3) * RADIANS_PER_MOA));
      untold = { what: 'turned' };
      memory.happens(untold);
      tell(`gets barrel ${on}: ${JSON.stringify(barrels[on]!.physics)}`);
      if (chance(0.6)) tellOfIt(true);
    },
    /** Measures the barrel that was always on. */
    correct(): void {
      if (untold || !memory.knowsRifles()) return;
      const barrel = barrels[on]!;
      barrel.told = { ...barrel.told, barrelLengthMm: barrel.told.barrelLengthMm + pick([-12, 15])! };
      save(barrel.told, IS_THE_SAME);
      memory.hears({ what: 'barrel', barrel: on });
      tell(`corrects the length of the barrel: ${barrel.told.barrelLengthMm} mm`);
    },
  };
}

const withRifle = (document: LocalData, id: string, edited: Partial<RifleProfile>): LocalData => ({
  ...document,
  rifles: document.rifles.map((rifle) => (rifle.id === id ? { ...rifle, ...edited } : rifle)),
});
