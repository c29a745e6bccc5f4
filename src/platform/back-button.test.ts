// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { backButton } from './back-button';

const pressEscape = () =>
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape', bubbles: true }));

/** The browser's own back, once its event has been handled. */
async function goBack() {
  // Listens before going back, because the event comes later and would otherwise be missed.
  const done = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }));
  history.back();
  await done;
}

test('asks the newest handler first, and the next one only when that does not take the press', async () => {
  const asked: string[] = [];
  const handler = (name: string, takes: boolean) => () => {
    asked.push(name);
    return takes;
  };
  backButton.add(handler('screen', true));
  const removeEditor = backButton.add(handler('editor', false));
  const removeMenu = backButton.add(handler('menu', true));

  pressEscape();
  removeMenu();
  await goBack();
  await goBack();
  removeEditor();
  pressEscape();
  // Escape stops at the menu. Both backs ask the editor, which declines, then the screen, which
  // takes them. With the editor removed, the last Escape reaches the screen alone.
  expect(asked).toEqual(['menu', 'editor', 'screen', 'editor', 'screen', 'screen']);
});

test('leaves a press to an open modal', async () => {
  const handler = vi.fn(() => true);
  backButton.add(handler);
  // Stops the event at the document, before the window's listener. The press then counts as taken
  // and the guard is raised again, which the second goBack needs.
  const modal = (event: Event) => event.stopPropagation();
  document.addEventListener('keyup', modal);
  pressEscape();
  await goBack();
  document.removeEventListener('keyup', modal);
  expect(handler).not.toHaveBeenCalled();
  await goBack();
  expect(handler).toHaveBeenCalledOnce();
});
