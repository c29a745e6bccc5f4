/*
 * Sets out how a rifle is edited, from its barrel and sight to two scope clicks, a published one
 * and a confirmed one. Each click is a value with a unit in a field of its own, and the value is
 * given the key of its unit so that the two are judged together. The published pair is optional,
 * which is why its unit needs care both when the form is filled and when it is read.
 */
import { formerNameDoubt } from '../../../records/parts/part-questions';
import { SIGHT_HEIGHT_HINT, sightHeightDoubt } from '../../../records/plausible/plausible';
import { scopeUnitDoubt } from '../../../records/plausible/plausible-click';
import { ABOUT } from '../../../records/record-words';
import { parseTwist, twistNote } from '../../../records/rifle/twist';
import { firstText } from '../../../shared/first-text';
import { numberOr, textOf } from '../../../shared/stored-values';
import type { FormOption } from '../../../ui/form/fields';
import { choice, measure, NOTES, optionalNumber, text } from '../fields';
import {
  besideBullets,
  besideFormerScope,
  besidePublished,
  besideVelocities,
  clickElsewhere,
  clickOf,
  notTaken,
  ownClick,
  unitOfClick,
  wordsAbout,
} from '../judged-fields';
import { withScope } from '../other-part';
import { type EditKind, POSITIVE } from './edit-kind';

/**
 * Both unit choices share these. The type admits exactly two options, and the scope's doubt relies
 * on that: it takes whatever isn't "mil" as "moa". A third unit would have to be added there as
 * well.
 */
const CLICK_UNITS: [FormOption, FormOption] = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MIL' },
];

/**
 * `checkFirst` leaves out the published click value. If both click values are out of range, the
 * confirmed one is told first, although it stands lower in the form.
 */
export const RIFLE: EditKind = {
  title: 'Edit rifle',
  ...wordsAbout(ABOUT.rifle),
  lines: [
    text('name', 'Profile name', 'Rifle name is required.', {
      doubtAmong: notTaken('rifle', 'name', besidePublished(ABOUT.rifle)),
    }),
    text('make', 'Manufacturer'),
    text('model', 'Model'),
    text('caliber', 'Caliber / chambering', 'Caliber or chambering is required.'),
    [
      {
        ...measure('barrelLengthMm', 'Barrel length (mm)', 'Barrel length', { min: 1 }),
        doubtAmong: besideVelocities,
      },
      {
        ...measure('twistInches', 'Twist (inches per turn)', 'Twist rate', { min: 0.1 }, (typed) =>
          parseTwist(typed, 'Twist rate'),
        ),
        takesUnits: true,
        note: twistNote,
        doubtAmong: besideBullets,
      },
    ],
    choice('twistDirection', 'Twist direction', [
      { value: 'right', label: 'Right' },
      { value: 'left', label: 'Left' },
    ]),
    [
      {
        ...measure('sightHeightMm', 'Sight height (mm)', 'Sight height', { min: 0, max: 200 }),
        // The height is judged together with the scope's name, so changing the scope can raise or
        // settle this doubt. A height of 0 is within the range; a missing one is also judged as 0.
        doubt: (value, { scope }) => sightHeightDoubt(numberOr(value, 0), textOf(scope)),
        hint: SIGHT_HEIGHT_HINT,
      },
      measure('zeroDistanceM', 'Zero distance (m)', 'Zero distance', { min: 1, max: 1000 }),
    ],
    text('scope', 'Scope', undefined, {
      namedAnew: withScope,
      // Goes by the confirmed click, not the published one. A missing value is passed as 0 and a
      // missing unit as "moa", so the judge gets a number and one of two units whatever the form
      // holds.
      doubt: (scope, { clickValue, clickUnit }) =>
        scopeUnitDoubt(textOf(scope), numberOr(clickValue, 0), clickUnit === 'mil' ? 'mil' : 'moa'),
      // The rifle's former scope is asked about first, then the former names of scopes among the
      // parts, and the published words only if neither raised anything.
      doubtAmong: (scope, rifle, document) =>
        besideFormerScope(scope, rifle, document) ??
        formerNameDoubt(document.components, 'scope', textOf(scope)) ??
        besidePublished(ABOUT.rifle)(scope, rifle, document),
    }),
    'Published scope click',
    choice('scopeNominalClickUnit', 'Published unit', CLICK_UNITS, {
      // Without a published unit the confirmed one is preselected: a rifle confirmed in "mil"
      // opens with MIL here. `complete` takes that back on saving if no published value was
      // entered and no unit was stored before, so opening and saving doesn't add a unit. With a
      // value entered the unit stays, as the number means nothing without it.
      load: ({ scopeNominalClickUnit, clickUnit }) => firstText(scopeNominalClickUnit, clickUnit),
    }),
    {
      ...clickOf(
        optionalNumber('scopeNominalClickValue', 'Published click value', 'Published click value', POSITIVE),
        'scopeNominalClickUnit',
      ),
      hint: 'Optional manufacturer value.',
    },
    'Your confirmed click',
    unitOfClick(choice('clickUnit', 'Confirmed unit', CLICK_UNITS), 'clickValue'),
    {
      ...ownClick(
        clickOf(
          measure('clickValue', 'Confirmed click value', 'Confirmed click value', { ...POSITIVE, max: 10 }),
          'clickUnit',
        ),
        'clickUnit',
      ),
      doubtAmong: clickElsewhere,
    },
    NOTES,
  ],
  checkFirst: [
    'name',
    'caliber',
    'barrelLengthMm',
    'twistInches',
    'sightHeightMm',
    'zeroDistanceM',
    'clickValue',
  ],
  // The unit that is preselected for a rifle without a published click says nothing by itself.
  complete: (read, { scopeNominalClickUnit }) =>
    read.scopeNominalClickValue === undefined && !scopeNominalClickUnit
      ? { ...read, scopeNominalClickUnit: undefined }
      : read,
};
