import { createContext, use } from 'react';
import type { DocumentSettings } from '../../document/local-data';
import { createDefaultSettings } from '../../document/settings';

/** The owner's settings. Without them, as on the developers' page, values are told in their stored units alone. */
export const ChosenUnits = createContext<DocumentSettings>(createDefaultSettings());

export const useChosenUnits = (): DocumentSettings => use(ChosenUnits);
