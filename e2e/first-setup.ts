import type { Page } from 'playwright-core';
import { press } from './harness';

/** Searches the open catalogue and takes the item with this name. */
async function pick(page: Page, words: string, item: string) {
  await page.getByLabel('Search catalog').fill(words);
  await page.getByRole('button', { name: item }).click();
  await press(page, 'SAVE FOR OFFLINE USE');
}

/** A rifle from the catalogue, from where an empty record leads to it. */
export async function enterRifle(page: Page): Promise<void> {
  await press(page, 'CREATE RIFLE PROFILE');
  await press(page, 'CHOOSE A PUBLISHED RIFLE');
  await pick(page, 'tarnwick creedmoor', 'Tarnwick T20 Match 6.5 Creedmoor');
  await press(page, 'CHOOSE PUBLISHED SCOPE');
  await pick(page, 'highveld mrad', 'Pelorin Highveld 5-25x56 MRAD');
  await page.getByLabel('Sight height').fill('50');
  await page.getByLabel('Zero', { exact: true }).fill('100');
  await press(page, 'ADD RIFLE');
}

/** A load with a bullet from the catalogue, in the form for a new one. Its velocity may not be measured yet. */
export async function enterLoad(page: Page, velocityFps = ''): Promise<void> {
  await press(page, 'SELECT PROJECTILE');
  await pick(page, '6.5 140', 'Corvane Longshore 6.5 mm 140 gr');
  await page.getByLabel('Load name').fill('140 match');
  await page.getByLabel('Muzzle velocity').fill(velocityFps);
  await press(page, 'ADD LOAD');
}
