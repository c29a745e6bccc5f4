/*
 * Sets out how reloading equipment and the settings noted for it are edited. A setting belongs to
 * one piece of equipment through `equipmentId`, which is shown above the form and not offered as a
 * field. What else a setting is used with can be changed, through link fields that are read and
 * checked by functions of their own.
 */
import { findItem } from '../../../document/items/items';
import { namedMeasureDoubt } from '../../../records/plausible/named-measure';
import { ABOUT } from '../../../records/record-words';
import { textOf } from '../../../shared/stored-values';
import { date, NOTES, text } from '../fields';
import { besidePublished, notTaken, wordsAbout } from '../judged-fields';
import { readSettingLinks, SETTING_LINKS, settingLinkProblem } from '../setting-links';
import { type EditKind, recordName } from './edit-kind';

export const TOOL: EditKind = {
  title: 'Edit reloading equipment',
  ...wordsAbout(ABOUT.equipment),
  lines: [
    text('category', 'Equipment category', 'Equipment category is required.'),
    text('name', 'Equipment name', 'Equipment name is required.', {
      doubtAmong: notTaken('equipment', 'name', besidePublished(ABOUT.equipment)),
    }),
    text('makeModel', 'Make and model'),
    text('serialNumber', 'Serial number'),
    NOTES,
  ],
};

/**
 * `SETTING_LINKS`, `readSettingLinks` and `settingLinkProblem` work on the same links: the first
 * shows them, the second turns them into the record's members and the third judges the outcome. A
 * new link has to suit all three.
 */
export const TOOL_SETTING: EditKind = {
  title: 'Edit equipment setting',
  ...wordsAbout(ABOUT.equipmentSetting),
  context: {
    label: 'Equipment',
    value: ({ equipmentId }, document) => recordName(document, 'equipment', equipmentId),
    // Asks for the record, since the label above is never empty and so can't show that the
    // equipment is missing.
    isGone: ({ equipmentId }, document) =>
      !findItem(document, { kind: 'equipment', id: textOf(equipmentId) }),
  },
  links: ['equipmentId'],
  lines: [
    text('title', 'Setting title', 'Setting title is required.', {
      doubtAmong: notTaken('equipmentSetting', 'title', besidePublished(ABOUT.equipmentSetting)),
    }),
    [
      text('value', 'Value', 'Setting value is required.', {
        // A value can only be judged with its title and unit: the same number may be plausible in
        // one unit and not in another. Correcting any of the three can therefore settle the doubt.
        doubt: (typed, { title, unit }) => namedMeasureDoubt(textOf(title), typed, textOf(unit)),
        doubtAmong: besidePublished(ABOUT.equipmentSetting, 'unit'),
      }),
      text('unit', 'Unit'),
    ],
    date('recordedAt', 'Recorded date / time', 'Recorded date', {
      hint: 'ISO date-time or a date understood by your phone.',
    }),
    'Use this setting with',
    ...SETTING_LINKS,
    NOTES,
  ],
  complete: readSettingLinks,
  problem: settingLinkProblem,
};
