/*
 * Shows one cabinet record as a card, with a heading, any warning, tools to select or open it and,
 * once open, its details and actions. The card keeps no state of its own: selection, opening and
 * the action under way come in as props, and presses go back out through callbacks. The texts for
 * links and facts are made by helpers that serve both the spoken heading and the visible details,
 * so the two agree.
 */
import { memo } from 'react';
import { Text, View } from 'react-native';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { WordsNotice } from '../../records/charges/words';
import { Pressable } from '../../ui/Pressable';
import { Title } from '../../ui/Title';
import type { LifecycleAction } from '../lifecycle-plans';
import type { CabinetItem } from '../view-model';
import { ActionButton } from './ActionButton';
import { itemKey } from './cabinet-listing';
import { STATE_ROWS } from './cabinet-states';
import { RecordAnswers } from './RecordAnswers';
import { recordActionsIn } from './record-actions';
import { cabinetStyles as styles } from './styles';

/**
 * Kept apart from the other props because the card doesn't use them itself: it collects them with
 * a rest parameter and spreads them into `CardDetails`.
 */
interface CardActions {
  onEdit: (ref: PersonalItemRef) => void;
  onPermanentDelete: (ref: PersonalItemRef) => void;
  onRunLifecycle: (ref: PersonalItemRef, action: LifecycleAction) => void;
}

/**
 * The card is memoized with React's shallow comparison, so `asked`, `item` and the callbacks
 * should stay the same objects between renders; a fresh array or function each time makes every
 * card render again.
 */
interface CabinetCardProps extends CardActions {
  item: CabinetItem;
  /** The action under way anywhere in the cabinet. */
  pendingKey: string | null;
  selected: boolean;
  expanded: boolean;
  /** What nobody may overlook who loads by this record. */
  warning: string;
  /** What its owner can answer of that. */
  asked: readonly WordsNotice[];
  /**
   * The toggles hand back the key made by `itemKey`, whereas the actions in `CardActions` get the
   * record's reference.
   */
  onToggleSelected: (key: string) => void;
  onToggleExpanded: (key: string) => void;
}

/** The control's identifier on this record's card. */
const testIdOf = (control: string, { kind, id }: PersonalItemRef) => `cabinet-${control}-${kind}-${id}`;

/** One record: its name and facts, and what can be done with it once its details are open. */
export const CabinetCard = memo(function CabinetCard({
  item,
  pendingKey,
  selected,
  expanded,
  warning,
  asked,
  onToggleSelected,
  onToggleExpanded,
  ...actions
}: CabinetCardProps) {
  const { ref, label, state } = item;
  const key = itemKey(ref);
  // Only this record's own action or a bulk action holds the card up; an action on another record
  // leaves it usable. The colon closes the key, so a key that is merely the beginning of another
  // doesn't match.
  const busy = pendingKey !== null && (pendingKey.startsWith(`${key}:`) || pendingKey.startsWith('bulk:'));
  // False where the record isn't in use, which both the spoken text and the badges leave out. Any
  // kind but a rifle reads as a load.
  const inUse = item.isSelected && (ref.kind === 'rifle' ? 'ACTIVE RIFLE' : 'ACTIVE LOAD');
  const putAway = STATE_ROWS.find((row) => row.state === state)?.badge;
  const withoutRifle = item.rifleState && RIFLE_BADGES[item.rifleState];
  // Worked out once for the closed card, the spoken heading and the open details, so that all
  // three say the same.
  const detail = detailLine(item.detail);
  // The heading is a single accessible element, so a screen reader speaks this text in place of
  // its children. Empty parts vanish, as `flatMap` flattens an empty array to nothing, and a
  // part's final full stop is cut because joining adds one. "Hunter", "ACTIVE RIFLE" and "No
  // dependent records" become "Hunter. ACTIVE RIFLE. No dependent records."
  const spoken = [label, inUse, putAway, withoutRifle, warning, detail, linkedRecordsText(item)].flatMap(
    // A warning is a whole sentence.
    (text) => (text ? text.replace(/\.$/, '') : []),
  );
  return (
    <View
      style={[
        styles.card,
        item.isSelected && styles.cardInUse,
        state === 'archived' && styles.cardArchived,
        state === 'trashed' && styles.cardTrashed,
        selected && styles.cardSelected,
      ]}
      testID={testIdOf('item', ref)}
    >
      <View
        accessibilityLabel={`${spoken.join('. ')}.`}
        accessibilityRole="header"
        accessible
        style={styles.cardHeading}
      >
        <View style={styles.cardTop}>
          <Title selectable style={styles.cardLabel}>
            {label}
          </Title>
          <View style={styles.badges}>
            {inUse && <Text style={[styles.badge, styles.badgeInUse]}>{inUse}</Text>}
            {state !== 'active' && <Text style={[styles.badge, stateBadges[state]]}>{putAway}</Text>}
            {withoutRifle && <Text style={[styles.badge, styles.badgeArchived]}>{withoutRifle}</Text>}
          </View>
        </View>
        {!expanded && detail !== '' && (
          // Enlarged text needs a second one for the last fact of most records.
          <Text numberOfLines={2} style={styles.cardDetail}>
            {detail}
          </Text>
        )}
      </View>

      {warning !== '' && <Text style={styles.cardWarning}>{warning}</Text>}
      {warning !== '' && <RecordAnswers asked={asked} record={ref} />}

      <View style={styles.cardTools}>
        <Pressable
          accessibilityLabel={selected ? `Remove ${label} from selection` : `Add ${label} to selection`}
          accessibilityRole="checkbox"
          aria-checked={selected}
          aria-disabled={busy}
          disabled={busy}
          onPress={() => onToggleSelected(key)}
          style={({ pressed }) => [styles.tool, selected && styles.toolSelected, pressed && styles.pressed]}
          testID={testIdOf('select', ref)}
        >
          <Text style={[styles.toolText, selected && styles.toolTextSelected]}>
            {selected ? 'SELECTED' : 'SELECT'}
          </Text>
        </Pressable>
        <Pressable
          accessibilityLabel={`${expanded ? 'Hide' : 'Show'} details for ${label}`}
          accessibilityRole="button"
          aria-expanded={expanded}
          onPress={() => onToggleExpanded(key)}
          style={({ pressed }) => [styles.tool, pressed && styles.pressed]}
          testID={testIdOf('details', ref)}
        >
          <Text style={styles.toolText}>{expanded ? 'HIDE DETAILS' : 'DETAILS'}</Text>
        </Pressable>
      </View>

      {expanded && <CardDetails busy={busy} detail={detail} item={item} {...actions} />}
    </View>
  );
});

interface CardDetailsProps extends CardActions {
  item: CabinetItem;
  /**
   * Already passed through `detailLine` by the card, so it mustn't be formatted again here.
   */
  detail: string;
  busy: boolean;
}

/**
 * The part of the card that exists only while it is open. Editing is offered in each state, and
 * the other buttons follow from the record's state. Permanent deletion has a callback of its own;
 * the remaining actions share `onRunLifecycle`. Notes are left out where the facts already quote
 * them in full between curly quotation marks.
 */
function CardDetails({ item, detail, busy, onEdit, onPermanentDelete, onRunLifecycle }: CardDetailsProps) {
  const { ref, label, notes, state, dependencyCount, namedBy, updatedAt } = item;
  // Names in `namedBy` count as links too, so the line is highlighted for them even when no
  // dependent record is counted.
  const hasLinks = dependencyCount > 0 || namedBy.length > 0;
  // A function, not a stored text: it is called only here, so closed cards never do this work.
  const more = item.more().join(' • ');
  return (
    <>
      {detail !== '' && (
        <Text selectable style={styles.cardFacts}>
          {detail}
        </Text>
      )}
      {more !== '' && (
        <Text selectable style={styles.cardFacts}>
          {more}
        </Text>
      )}
      {notes !== '' && !detail.includes(`“${notes}”`) && (
        <Text selectable style={styles.cardFacts}>
          Notes: {notes}
        </Text>
      )}
      <View style={[styles.links, hasLinks && styles.linksSome]}>
        <Text style={[styles.linksText, hasLinks && styles.linksTextSome]}>{linkedRecordsText(item)}</Text>
        <Text style={styles.updated}>{updateText(updatedAt)}</Text>
      </View>
      <View style={styles.cardActions}>
        <ActionButton
          accessibilityHint="Opens this item so its details can be changed."
          accessibilityLabel={`Edit ${label}`}
          disabled={busy}
          label="EDIT"
          onPress={() => onEdit(ref)}
          style={styles.cardAction}
          testID={`${testIdOf('action', ref)}-edit`}
          tone="primary"
        />
        {recordActionsIn(state).map((action) => (
          <ActionButton
            accessibilityHint={action.hint}
            accessibilityLabel={action.accessibilityLabel(label)}
            disabled={busy}
            key={action.id}
            label={action.label}
            onPress={() =>
              action.id === 'permanent-delete' ? onPermanentDelete(ref) : onRunLifecycle(ref, action.id)
            }
            style={styles.cardAction}
            testID={`${testIdOf('action', ref)}-${action.id}`}
            tone={action.tone}
          />
        ))}
      </View>
    </>
  );
}

/**
 * Each state that `rifleState` can have needs an entry, or the lookup in `CabinetCard` doesn't
 * type-check.
 */
const RIFLE_BADGES = {
  archived: 'RIFLE ARCHIVED',
  trashed: 'RIFLE IN TRASH',
  deleted: 'RIFLE DELETED',
};

/**
 * There is no entry for an active record: the card looks here only after it has ruled that state
 * out.
 */
const stateBadges = {
  archived: styles.badgeArchived,
  trashed: styles.badgeTrashed,
};

/**
 * Brings separators to one form. A middle dot is replaced with or without spaces around it, a
 * vertical bar only with spaces on both sides, as it may belong to a name: "a·b | c|d" becomes "a
 * • b • c|d".
 */
const detailLine = (detail: string): string => detail.replace(/\s*·\s*|\s+\|\s+/g, ' • ').trim();

/**
 * Two dependent records, one of them active, give "2 linked records • 1 active", followed by the
 * entries of `namedBy`.
 */
function linkedRecordsText({ dependencyCount, activeDependencyCount, namedBy }: CabinetItem): string {
  const records = dependencyCount === 1 ? 'record' : 'records';
  const told = [
    dependencyCount > 0 && `${dependencyCount} linked ${records}`,
    activeDependencyCount > 0 && `${activeDependencyCount} active`,
    ...namedBy,
  ];
  // Parts that are false or empty are dropped first, so the fallback appears only where there is
  // neither a count nor a name.
  return told.filter(Boolean).join(' • ') || 'No dependent records';
}

function updateText(updatedAt: string): string {
  if (!updatedAt) return 'Update date unavailable';
  const date = new Date(updatedAt);
  // An unreadable date doesn't throw but has NaN as its time, and then the stored text is shown
  // unchanged. A readable one follows the device's locale and time zone, so the day can differ
  // from the one in the stored text.
  return `Updated ${Number.isNaN(date.getTime()) ? updatedAt : date.toLocaleDateString()}`;
}
