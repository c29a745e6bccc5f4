import { render } from '@testing-library/react';
import type { ReactNode } from 'react';
import type { Core } from '../core/core';
import { CoreContext } from '../core/core-context';
import { AnswersKept } from '../records/screens/AnswersKept';

/** Draws a screen as the app does, over this core. */
export const renderIn = (core: Core, screen: ReactNode) =>
  render(screen, {
    wrapper: ({ children }) => (
      <CoreContext value={core}>
        <AnswersKept>{children}</AnswersKept>
      </CoreContext>
    ),
  });
