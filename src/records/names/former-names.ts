import { itemsById } from '../../document/items/items';
import { preferStored } from '../../shared/prefer-stored';
import { listOf, membersOf, textOf } from '../../shared/stored-values';

interface Named {
  id: string;
  formerNames?: string[];
}

/** Boxes, targets and notes go on saying them; whoever renames a record more often looks for none of the first. */
const MOST_FORMER = 20;

/** The edited records, which know what they were called before. Whoever renames one needn't think of it. */
export const withFormerNames = <Item extends Named>(
  before: readonly Item[],
  after: Item[],
  member = 'name',
): Item[] =>
  preferStored(
    after,
    after.map((item, i) => {
      const old = item === before[i] ? item : (itemsById(before).get(item.id) as Item | undefined);
      const [was, name] = [old, item].map((each) => textOf(membersOf(each)[member])) as [string, string];
      if (!old || was === name || was.trim() === '') return item;
      const names = new Set([...listOf(old.formerNames).map(textOf), was]);
      names.delete(name);
      return { ...item, formerNames: [...names].slice(-MOST_FORMER) };
    }),
  );
