import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { createDefaultEnvironmentProvenance } from '../ballistics/environment/provenance';
import { createEmptyCalibrationLedger } from '../calibration/ledger';
import { DEFAULT_SERVER } from '../shared/build-settings';
import { nowIso } from '../shared/times';
import type { DocumentSettings, LocalData } from './local-data';

const SCHEMA_VERSION = 6;

export function createDefaultSettings(): DocumentSettings {
  return {
    distanceUnit: 'm',
    velocityUnit: 'fps',
    temperatureUnit: 'c',
    pressureUnit: 'hpa',
    windUnit: 'kmh',
    angularUnit: 'moa',
    language: 'en',
    audibleFeedback: true,
    serverAddress: DEFAULT_SERVER,
    autoSync: true,
    lastSyncAt: null,
    aiConfigured: false,
    earbudButtonAction: 'PLAY_PAUSE',
  };
}

/** The record of somebody who has entered nothing yet. */
export function createDefaultData(): LocalData {
  const now = nowIso();
  return {
    schemaVersion: SCHEMA_VERSION,
    updatedAt: now,
    activeRifleId: '',
    activeLoadId: '',
    rifles: [],
    loads: [],
    components: [],
    reloadingEquipment: [],
    equipmentSettings: [],
    reloadBatches: [],
    reloadPhotoDrafts: [],
    dopeRecords: [],
    chronographSessions: [],
    proposals: [],
    deviceCaptures: [],
    chatMessages: [],
    environment: createDefaultEnvironment(),
    environmentProvenance: createDefaultEnvironmentProvenance(now),
    lastSolution: null,
    calibration: createEmptyCalibrationLedger(),
    targetPhotoWorkspace: null,
    settings: createDefaultSettings(),
    pendingSync: false,
  };
}
