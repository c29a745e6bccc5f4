/*
 * Lays a photographed table out as a grid that scrolls sideways, with the photo above it where one
 * can be shown, so that values can be corrected against it. Rows are worked out from the draft on
 * each render, and nothing typed is kept here: a change goes up through the callbacks and shows
 * once the parent passes a changed draft. The grid picks one of three kinds of cell by column:
 * unit buttons, plain text that can't be edited, or an input that may carry a doubt.
 */
import { ScrollView, Text, TextInput, View } from 'react-native';
import { textOf } from '../../../shared/stored-values';
import { useShownPhoto } from '../../../targets/photos/screens/use-shown-photo';
import { Button } from '../../../ui/Button';
import { Pressable } from '../../../ui/Pressable';
import { selectWhole } from '../../../ui/select-whole';
import { cardStyles } from '../../../ui/styles/card';
import { fieldStyles } from '../../../ui/styles/field';
import { textStyles } from '../../../ui/styles/text';
import { outdoorColors } from '../../../ui/theme';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from '../../photo/draft';
import { photoCellDoubt, photoCellText } from '../../photo/table-edits';
import {
  RELOAD_PHOTO_DERIVED_LENGTH_FIELDS,
  RELOAD_PHOTO_TABLE_COLUMNS,
  type ReloadPhotoColumn,
  type ReloadPhotoTableRow,
  TEXT_COLUMNS,
} from '../../photo/table-rows';
import { MovablePhoto } from '../MovablePhoto';
import { reloadingStyles as styles } from '../styles';
import { useKnownForBatch } from '../use-known-for-batch';

/**
 * Gets the text just as it was typed, with no parsing or checking done here. The unit buttons use
 * it too and send "mm", "in" or an empty string.
 */
type EditCell = (rowId: string, column: ReloadPhotoColumn, typed: string) => void;

interface ReloadPhotoTableEditorProps {
  draft: ReloadPhotoDraft;
  /**
   * Stops typing, unit choice, adding and removing, while the table can still be scrolled and
   * read.
   */
  disabled?: boolean;
  onCellChange: EditCell;
  onAddRow: () => void;
  onDeleteRow: (rowId: string) => void;
}

/**
 * Headers and cells both run through the same column list, so they stay in line when a column is
 * added or moved. The extra last entry stands above the REMOVE buttons.
 */
const HEADERS = [...RELOAD_PHOTO_TABLE_COLUMNS.map(({ header }) => header), 'Action'];

/** The lines of a photographed table with fixed columns, to be corrected. */
export function ReloadPhotoTableEditor(props: ReloadPhotoTableEditorProps) {
  const { draft, disabled = false, onCellChange, onAddRow, onDeleteRow } = props;
  const photo = useShownPhoto(draft.localImageUri);
  return (
    <View style={cardStyles.recordCard}>
      <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>EXTRACTED TABLE</Text>
      <Text style={textStyles.cardBody}>Correct each value before saving.</Text>
      {photo && (
        <View style={styles.photoInCard}>
          <MovablePhoto address={photo} />
        </View>
      )}
      <ScrollView horizontal keyboardShouldPersistTaps="handled">
        <View>
          <View style={styles.tableRow}>
            {HEADERS.map((header) => (
              <Text key={header} style={styles.tableHeader}>
                {header}
              </Text>
            ))}
          </View>
          {rowsForReloadPhotoDraft(draft).map((row, i) => (
            <View key={row.id} style={styles.tableRow}>
              {RELOAD_PHOTO_TABLE_COLUMNS.map(({ key, header }) => (
                <View key={key} style={styles.tableCell}>
                  <Cell
                    column={key}
                    disabled={disabled}
                    draft={draft}
                    name={`${header}, row ${i + 1}`}
                    onChange={onCellChange}
                    row={row}
                  />
                </View>
              ))}
              <View style={styles.tableCell}>
                <Button
                  accessibilityLabel={`REMOVE row ${i + 1}`}
                  disabled={disabled}
                  label="REMOVE"
                  onPress={() => onDeleteRow(row.id)}
                  variant="ghost"
                />
              </View>
            </View>
          ))}
        </View>
      </ScrollView>
      <Button disabled={disabled} label="ADD ROW" onPress={onAddRow} variant="secondary" />
    </View>
  );
}

interface CellProps {
  draft: ReloadPhotoDraft;
  row: ReloadPhotoTableRow;
  /**
   * Decides which kind of cell is drawn, and goes back with each change so that the parent knows
   * which value of the row is meant.
   */
  column: ReloadPhotoColumn;
  /** For screen readers, which don't see the headers. */
  name: string;
  disabled: boolean;
  onChange: EditCell;
}

function Cell(cell: CellProps) {
  const { draft, row, column, name, disabled, onChange } = cell;
  // Has to stay above the early returns: React needs the same hooks in the same order on each
  // render, also for cells that make no use of the result.
  const known = useKnownForBatch(draft);
  if (column === 'sourceLengthUnit') return <UnitCell {...cell} />;
  // Warnings and derived lengths are shown but never sent to onChange, so they can't be typed
  // over. An empty text shows as a dash.
  if (column === 'rowWarning' || RELOAD_PHOTO_DERIVED_LENGTH_FIELDS.has(column)) {
    return <Text style={styles.tableText}>{textOf(row[column]) || '—'}</Text>;
  }
  // Text columns get the ordinary keyboard; the others get the numeric one and the selectWhole
  // props. For a text column the spread gets false, which adds no props.
  const isText = TEXT_COLUMNS.has(column);
  // Undefined means no doubt. Any other result marks the frame, but words appear beneath only if
  // the text isn't empty.
  const doubt = photoCellDoubt(draft, row, column, known);
  return (
    <>
      <View style={[fieldStyles.inputFrame, doubt !== undefined && styles.tableDoubtful]}>
        <TextInput
          accessibilityLabel={name}
          autoCorrect={false}
          editable={!disabled}
          keyboardType={isText ? 'default' : 'numeric'}
          onChangeText={(typed) => onChange(row.id, column, typed)}
          placeholder="—"
          placeholderTextColor={outdoorColors.placeholderText}
          style={fieldStyles.input}
          value={photoCellText(draft, row, column)}
          {...(!isText && selectWhole(() => {}))}
        />
      </View>
      {!!doubt && <Text style={styles.tableDoubt}>{doubt}</Text>}
    </>
  );
}

/**
 * Exactly one of the three tests holds for any stored unit: "mm" picks the first, "in" the second,
 * and null or any other text falls to the third. A further unit must therefore also be excluded in
 * the last test, or two buttons would show as selected.
 */
const UNITS = [
  {
    label: 'MM',
    typed: 'mm',
    isUnit: (unit: string | null) => unit === 'mm',
    name: 'Use MM for row length values',
  },
  {
    label: 'IN',
    typed: 'in',
    isUnit: (unit: string | null) => unit === 'in',
    name: 'Use IN for row length values',
  },
  {
    label: '?',
    typed: '',
    isUnit: (unit: string | null) => unit !== 'mm' && unit !== 'in',
    name: 'Length unit is unknown',
  },
];

/** What the lengths of a row were written in. */
const UnitCell = ({ row, disabled, onChange }: CellProps) => (
  <View style={styles.units}>
    {UNITS.map(({ label, typed, isUnit, name }) => {
      // Read from the row and not from the last press, so the highlight moves only when the draft
      // has taken the change.
      const isSelected = isUnit(row.sourceLengthUnit);
      return (
        <Pressable
          accessibilityLabel={name}
          accessibilityRole="button"
          aria-disabled={disabled}
          aria-selected={isSelected}
          disabled={disabled}
          key={label}
          onPress={() => onChange(row.id, 'sourceLengthUnit', typed)}
          style={[styles.unit, isSelected && styles.unitSelected]}
        >
          <Text style={[styles.unitText, isSelected && styles.unitTextSelected]}>{label}</Text>
        </Pressable>
      );
    })}
  </View>
);
