import type { ReactNode } from 'react';
import type { Navigation } from '../../core/navigation';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { CatalogClient } from '../catalog/client';
import type { WarnedRounds } from '../charges/warned-rounds';
import type { FormRequest } from '../form-requests';
import type { SettlePorts } from '../forms/record-form';
import type { AskedInForm } from '../forms/save-answers';
import type { LoadProfile, RifleProfile } from '../record-types';
import type { DevelopedByLoad } from '../velocity/retold-velocities';
import type { NotedElsewhere } from './NotedOfCharge';

/** What the record screens of the workspace are given. */
export interface RecordScreenProps extends SettlePorts {
  /** The document as it is drawn; after a save `documents` has a newer one. */
  document: LocalData;
  documents: Pick<DocumentStore, 'latest' | 'update' | 'commit'>;
  unsavedForms: UnsavedForms;
  catalogClient: CatalogClient;
  navigation: Pick<Navigation, 'guard' | 'setMenuOpen'>;
  /** Gives the function that takes the news back. */
  showStatus(text: string): () => void;
  /** Brings a record back from Trash or the archive. */
  restore(record: PersonalItemRef): void;
  /** Opens a record where the cabinet changes it. */
  editInCabinet(record: PersonalItemRef): void;
  /** What else there is to say at a load's card. */
  noticeOfLoad?(load: LoadProfile): ReactNode;
  /** Why the load’s velocity may not hold, and the way to say that it does. */
  checkOfVelocity?(load: LoadProfile, document: LocalData): ReactNode;
  notedElsewhere?: NotedElsewhere;
  /** What else than loads is held to a maximum. */
  warned: () => WarnedRounds;
  /** What load development has measured. */
  developed?: DevelopedByLoad;
  /** Asks what was shot first with a rifle’s new scope or barrel. */
  sinceMounted?(rifle: RifleProfile, asked: AskedInForm): ReactNode;
  /** What comes after a rifle or load that was saved, on the way to its clicks. */
  nextToClicks?(savedId: string): ReactNode;
  /** Asks for a form on another page. */
  openForm(request: FormRequest): void;
  /** A form that another page asks for. */
  request: FormRequest | null;
  onRequestAnswered(): void;
}
