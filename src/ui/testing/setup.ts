import { act, cleanup, configure, render } from '@testing-library/react';
import { afterEach } from 'vitest';

afterEach(cleanup);

const aside = document.createElement('div');

configure({
  asyncUtilTimeout: 30_000,
  // A button gets its new action shortly after its new label, and nobody presses in between. Drawing anything first
  // ends what earlier drawings have left to do.
  eventWrapper(press) {
    let result: unknown;
    render(null, { container: aside });
    act(() => {
      result = press();
    });
    return result;
  },
});

// jsdom draws nothing, and so has nothing to scroll.
Element.prototype.scrollIntoView ??= () => {};
