import { cleanup, configure } from '@testing-library/react';
import { afterEach } from 'vitest';

afterEach(cleanup);
configure({ asyncUtilTimeout: 30_000 });

// jsdom draws nothing, and so has nothing to scroll.
Element.prototype.scrollIntoView ??= () => {};
