/*
 * Replaces nearly every member of a sound workspace's records with an object that can't become a
 * text, then checks that normalizing keeps each record and that each tab and records page still
 * opens. The damaged document is adopted by a real core, and MainScreen is walked through by
 * navigation.
 */
import { act, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { workspace } from '../cabinet/testing/workspace';
import { createCore } from '../core/core';
import { COLLECTION_OF_KIND } from '../document/items/kinds';
import { normalizePersonalItemData } from '../document/normalize';
import type { Databases } from '../platform/database';
import { renderIn } from '../testing/render-in';
import { testPlatform } from '../testing/test-platform';
import { MainScreen } from './MainScreen';
import { TAB_NAMES } from './tabs';
import { PAGE_NAMES } from './workspace/pages';

/** What names another record, or says what the record is for, must be right for it to mean anything. */
const KEPT = /id$|^capturePurpose$/i;

/** It can't even be made a text. */
const ODD = { odd: 1, toString: 1 };

/**
 * Of the session below, id and loadId keep their values, while fileName and garminShotViewImport
 * become ODD.
 */
const oddly = (members: object) =>
  Object.fromEntries(Object.entries(members).map(([name, value]) => [name, KEPT.test(name) ? value : ODD]));

test('objects where texts and numbers belong lose no record and keep no page from opening', () => {
  const session = { id: 'session', loadId: 'load', fileName: 'May.csv', garminShotViewImport: {} };
  const sound = workspace({ chronographSessions: [session] });
  const lists = Object.values(COLLECTION_OF_KIND);
  const odd = {
    ...sound,
    ...Object.fromEntries(lists.map((list) => [list, sound[list].map(oddly)])),
    settings: oddly(sound.settings),
    environment: oddly(sound.environment),
  };
  const document = normalizePersonalItemData(JSON.parse(JSON.stringify(odd)));
  // The list's name is compared along with the length, so a failing run says which collection lost
  // a record.
  for (const list of lists) expect([list, document[list].length]).toEqual([list, sound[list].length]);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const { platform } = testPlatform({ databases: {} as Databases, http: async () => new Response('{}') });
  const core = createCore(platform);
  core.documents.adopt(document);
  const { container } = renderIn(core, <MainScreen />);
  const pages = PAGE_NAMES.map((recordTab) => ({ tab: 'records' as const, recordTab }));
  for (const place of [...TAB_NAMES.map((tab) => ({ tab })), ...pages]) {
    act(() => void core.navigation.goTo(place));
    // A plain object turned into text reads "[object Object]", so this finds values shown without
    // a check.
    expect(container.textContent).not.toContain('[object');
  }
  // Opening without a crash is not enough: the page must also tell the user about the damaged
  // record instead of leaving it out.
  act(() => void core.navigation.goTo({ tab: 'records', recordTab: 'chronograph' }));
  screen.getByText(/is damaged and can’t be shown/);
});
