import { counted, listed } from '../../shared/words';
import { isOwnNote } from '../app-notes';
import type { PersonalProfileExport } from './profile-export';

/** What people write for themselves, as they count it. */
const PRIVATE = { notes: 'note', serialNumber: 'serial number' };

const isPrivate = (member: string, value: unknown): member is keyof typeof PRIVATE =>
  Object.hasOwn(PRIVATE, member) && typeof value === 'string' && isOwnNote(value);

/**
 * The profile without its sender's notes and serial numbers, and how many of them it had. Those of the load stay: they may warn
 * whoever loads by it.
 */
function withoutPrivate({ load, ...others }: PersonalProfileExport) {
  const found = { notes: 0, serialNumber: 0 };
  const text = JSON.stringify(others, (member, value) => {
    if (!isPrivate(member, value)) return value;
    found[member] += 1;
    return '';
  });
  const words = Object.entries(found).flatMap(([member, count]) =>
    count > 0 ? counted(count, PRIVATE[member as keyof typeof PRIVATE]) : [],
  );
  return { bare: JSON.parse(text) as typeof others, words };
}

/** What its sender has to know before the file leaves. */
export interface ToldOfFile {
  title: string;
  confirm: string;
  /** Empty while nothing in it was written for its owner alone. */
  message: string;
  /** The same profile without what may stay; null where nothing may. */
  withoutNotes: PersonalProfileExport | null;
}

const OWN_NOTES = { title: 'Give your own notes away?', confirm: 'EXPORT ALL' };
/** There is nothing to leave out. */
const LOAD_NOTES = { title: 'Export with your notes on the load?', confirm: 'EXPORT' };

export function toldOfFile(profile: PersonalProfileExport): ToldOfFile {
  const { rifle, load, components, equipment, dope } = profile;
  const { bare, words } = withoutPrivate(profile);
  const isLoadNoted = isOwnNote(load.notes);
  if (words.length === 0 && !isLoadNoted) return { ...LOAD_NOTES, message: '', withoutNotes: null };
  const counts = [
    [equipment.length, 'tool'],
    [components.length, 'part'],
    [dope.length, 'DOPE record'],
  ] as const;
  const contents = [
    rifle.name,
    load.name,
    ...counts.flatMap(([count, thing]) => (count > 0 ? counted(count, thing) : [])),
  ];
  const sentences = [
    `The file holds ${listed(contents)}.`,
    words.length > 0 && `${listed(words)} of yours can go along or stay.`,
    isLoadNoted && 'Your notes on the load always go along: they may warn whoever loads by it.',
  ];
  return {
    ...(words.length > 0 ? OWN_NOTES : LOAD_NOTES),
    message: sentences.filter(Boolean).join(' '),
    // In the order that the file has.
    withoutNotes: words.length > 0 ? { ...profile, ...bare } : null,
  };
}
