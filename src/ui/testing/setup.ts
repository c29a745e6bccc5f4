import { act, cleanup, configure } from '@testing-library/react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach } from 'vitest';

afterEach(cleanup);

const aside = createRoot(document.createElement('div'));

configure({
  asyncUtilTimeout: 30_000,
  // A button gets its new action shortly after its new label, and nobody presses in between. Drawing anything first
  // ends what earlier drawings have left to do.
  eventWrapper(press) {
    let result: unknown;
    act(() => {
      flushSync(() => aside.render(null));
      result = press();
    });
    return result;
  },
});

// jsdom draws nothing, and so has nothing to scroll.
Element.prototype.scrollIntoView ??= () => {};
