import { errorText } from '../../shared/error-text';
import type { ReloadRecordBatch } from './batch-types';

export interface ReloadBatchSaveState {
  /** The editor holds edits that aren't saved. */
  dirty: boolean;
  saving: boolean;
  /** Another version of the batch was stored while the editor held unsaved edits: only one of them can stay. */
  conflict: boolean;
  /** Why the last save failed. */
  error: string | null;
}

const CLEAN: ReloadBatchSaveState = { dirty: false, saving: false, conflict: false, error: null };

type Persist = (batch: ReloadRecordBatch) => void | Promise<void>;
type Base = Pick<ReloadRecordBatch, 'id' | 'updatedAt'>;

/** Judges the saves of one batch editor, and the versions that arrive from elsewhere. The editor keeps the batch. */
export class ReloadBatchSaveController {
  private state = CLEAN;
  /** Grows with every edit, so that a save never covers what was typed while it ran. */
  private version = 0;
  /** Of the batch that this editor is saving or saved last, until its stored echo has arrived. */
  private ownSavedUpdatedAt: string | null = null;
  private inFlight: Promise<boolean> | null = null;
  private mounted = true;
  /** How a save ended while the editor was off the screen. */
  private missedEnd: Partial<ReloadBatchSaveState> = {};
  private reloads = 0;
  /** The stored batch that the editor's copy is based on. */
  private base: Base;

  constructor({ id, updatedAt }: Base) {
    this.base = { id, updatedAt };
  }

  get snapshot(): ReloadBatchSaveState {
    return { ...this.state };
  }

  /** When the stored batch was changed that the editor's copy is based on. */
  get basedOn(): string {
    return this.base.updatedAt;
  }

  markDirty(): void {
    this.version += 1;
    this.change({ dirty: true, error: null });
  }

  /** The editor's copy says what is stored again. */
  markClean(): void {
    const { saving, conflict } = this.state;
    if (!saving && !conflict) this.change({ dirty: false });
  }

  mount(): void {
    this.mounted = true;
    this.endSave(this.missedEnd);
  }

  unmount(): void {
    this.mounted = false;
  }

  /** Takes the batch as it is stored now; gives it back when the editor should show it. */
  receiveExternal(stored: ReloadRecordBatch): ReloadRecordBatch | null {
    const { id, updatedAt } = stored;
    const isSameBatch = id === this.base.id;
    if (isSameBatch && updatedAt === this.base.updatedAt) return null;
    if (isSameBatch && updatedAt === this.ownSavedUpdatedAt) {
      this.base = { id, updatedAt };
      this.ownSavedUpdatedAt = null;
      if (this.state.dirty) return null;
    } else if (this.state.dirty || this.state.saving) {
      this.change({ conflict: true });
      return null;
    }
    this.base = { id, updatedAt };
    this.change({ conflict: false, error: null });
    return stored;
  }

  /** The editor's copy holds what the stored batch says, beside edits that are still to be saved. */
  meetExternal({ id, updatedAt }: Base): void {
    this.base = { id, updatedAt };
    this.ownSavedUpdatedAt = null;
    this.version += 1;
    this.change({ conflict: false, error: null });
  }

  /** The editor drops its edits and shows the stored batch. */
  reloadExternal(stored: ReloadRecordBatch): ReloadRecordBatch {
    this.version += 1;
    this.reloads += 1;
    this.base = { id: stored.id, updatedAt: stored.updatedAt };
    this.ownSavedUpdatedAt = null;
    this.state = CLEAN;
    return stored;
  }

  /** True: the batch is stored, or the one whose save was under way already. */
  save(batch: ReloadRecordBatch, persist: Persist): Promise<boolean> {
    if (this.inFlight) return this.inFlight;
    if (this.state.conflict || !this.state.dirty) return Promise.resolve(false);
    this.ownSavedUpdatedAt = batch.updatedAt;
    this.change({ saving: true, error: null });
    this.inFlight = this.store(batch, persist).finally(() => {
      this.inFlight = null;
    });
    return this.inFlight;
  }

  async saveAndClose(batch: ReloadRecordBatch, persist: Persist, close: () => void): Promise<boolean> {
    const isStored = !this.state.dirty || (await this.save(batch, persist));
    if (isStored && this.mounted && !this.state.dirty && !this.state.conflict) close();
    return isStored;
  }

  /** Waits for the save that is under way, if any. */
  async settled(): Promise<void> {
    await this.inFlight;
  }

  private async store(batch: ReloadRecordBatch, persist: Persist): Promise<boolean> {
    const { id, updatedAt } = batch;
    const { version, reloads } = this;
    const isReloaded = () => this.reloads !== reloads;
    // The caller first shows that a save is under way.
    await Promise.resolve();
    // What has arrived meanwhile must not be written over.
    if (isReloaded()) return false;
    if (this.state.conflict) {
      this.endSave({ saving: false });
      return false;
    }
    try {
      await persist(batch);
    } catch (error) {
      if (this.ownSavedUpdatedAt === updatedAt) this.ownSavedUpdatedAt = null;
      const message = errorText(error instanceof Error ? error : null, 'Batch save failed.');
      if (!isReloaded()) this.endSave({ saving: false, dirty: true, error: message });
      return false;
    }
    if (isReloaded()) return true;
    this.base = { id, updatedAt };
    this.ownSavedUpdatedAt = updatedAt;
    this.endSave({ saving: false, dirty: this.version !== version || this.state.conflict, error: null });
    return true;
  }

  private endSave(end: Partial<ReloadBatchSaveState>): void {
    this.missedEnd = this.mounted ? {} : end;
    if (this.mounted) this.change(end);
  }

  private change(change: Partial<ReloadBatchSaveState>): void {
    this.state = { ...this.state, ...change };
  }
}
