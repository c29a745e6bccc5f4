/*
 * Turns a user's tap into suggested conditions: it finds the phone, sends the coordinates to the
 * server and has the reply checked and converted. The search for the position races against a time
 * limit, and a failure there ends the run before any request is made. Failures travel as thrown
 * errors up to the caller, who can pass them to the describing function for a sentence to show.
 * Nothing is kept between calls.
 */
import type { Position } from '../../platform/position';
import { errorText } from '../../shared/error-text';
import { isUnreachable } from '../../shared/server-reply';
import { textOf } from '../../shared/stored-values';
import type { Timers } from '../../shared/timers';
import { nowMs } from '../../shared/times';
import {
  type DeviceLocationFix,
  type EnvironmentSuggestion,
  EnvironmentSuggestionError,
  parseServerEnvironmentSuggestion,
} from './suggestion';

export const DEFAULT_ENVIRONMENT_SUGGESTION_ENDPOINT = '/beta/environment/suggestion';

/** Long enough for a cold start of the receiver, and for an answer to the permission question. */
const POSITION_LIMIT_MS = 45_000;

/**
 * The reply stays unknown here, because parseServerEnvironmentSuggestion does the checking.
 */
export type SuggestionRequest = (
  path: string,
  options: { method: 'POST'; headers: Record<string, string>; body: string },
) => Promise<unknown>;

export interface PositionPorts {
  position: Position;
  timers: Timers;
}

interface SuggestionOptions {
  endpoint?: string;
  /** Asked when the reply is here: the shooter may have changed it while waiting. */
  shotAzimuthDeg(): number;
}

/** Finds the phone and asks the server for the weather there. Only ever called from a user's tap. */
export async function requestEnvironmentSuggestionFromUserAction(
  ports: PositionPorts,
  request: SuggestionRequest,
  options: SuggestionOptions,
): Promise<EnvironmentSuggestion> {
  const location = await captureForegroundLocationFromUserAction(ports);
  return fetchServerEnvironmentSuggestion(request, location, options);
}

/**
 * One limit covers the whole search, the permission question included, and not just the fix. A
 * search that loses the race isn't cancelled; its late result is ignored.
 */
export async function captureForegroundLocationFromUserAction({
  position,
  timers,
}: PositionPorts): Promise<DeviceLocationFix> {
  // A placeholder for the type checker. The promise below runs its function at once, so the real
  // stop function is in place before the try begins.
  let stopTimer = () => {};
  const tooLate = new Promise<never>((_, reject) => {
    stopTimer = timers.after(POSITION_LIMIT_MS, () =>
      reject(
        unavailable('the phone did not find its position in time. Try again with a clear view of the sky.'),
      ),
    );
  });
  try {
    return await Promise.race([findPhone(position), tooLate]);
  } finally {
    // Runs after success and failure alike; without it the timer would stay pending for the rest
    // of the 45 seconds after a quick fix.
    stopTimer();
  }
}

async function findPhone(position: Position): Promise<DeviceLocationFix> {
  // Comes before the permission, so that nobody is asked for one while location services are off.
  if (!(await position.servicesEnabled())) {
    throw new EnvironmentSuggestionError(
      'location_services_disabled',
      'Location services are switched off. Your manual environment values are unchanged.',
    );
  }
  const known = await position.permission();
  // The question is put only when permission isn't already granted; canAskAgain then comes from
  // the newer answer.
  const { granted, canAskAgain } = known.granted ? known : await position.requestPermission();
  if (!granted) {
    const refusal = canAskAgain
      ? 'Foreground location permission was not granted.'
      : 'Foreground location permission is disabled in system settings.';
    throw new EnvironmentSuggestionError(
      'location_permission_denied',
      `${refusal} Your manual values are unchanged.`,
    );
  }
  // Only a failing fix is reworded as an unavailable position. Errors from the service and
  // permission calls pass through as they are.
  const fix = await position.fix().catch((error: unknown) => {
    throw unavailable(errorText(error, ''));
  });
  // With || a timestamp of 0 or NaN also gives way to the present time; NaN would make toISOString
  // throw.
  const timestampMs = fix.timestampMs || nowMs();
  return {
    source: 'device_foreground_location',
    latitude: fix.latitude,
    longitude: fix.longitude,
    altitudeM: fix.altitude,
    horizontalAccuracyM: fix.accuracy,
    altitudeAccuracyM: fix.altitudeAccuracy,
    capturedAt: new Date(timestampMs).toISOString(),
    timestampMs,
    mocked: fix.mocked,
  };
}

/**
 * The reason "No satellites." gives "A current device location was not available: No satellites.";
 * an empty reason leaves the sentence closed with a full stop.
 */
function unavailable(reason: string): EnvironmentSuggestionError {
  const sentence = 'A current device location was not available';
  return new EnvironmentSuggestionError(
    'location_unavailable',
    reason ? `${sentence}: ${reason}` : `${sentence}.`,
  );
}

export async function fetchServerEnvironmentSuggestion(
  request: SuggestionRequest,
  location: DeviceLocationFix,
  { endpoint = DEFAULT_ENVIRONMENT_SUGGESTION_ENDPOINT, shotAzimuthDeg }: SuggestionOptions,
): Promise<EnvironmentSuggestion> {
  // Accuracy, altitude and capture time stay on the phone; they reach the suggestion through
  // location, not through the server.
  const { latitude, longitude } = location;
  const reply = await request(endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ latitude, longitude }),
  });
  // Time and azimuth are both read after the await, so they belong to the moment of the reply and
  // not to that of the tap.
  return parseServerEnvironmentSuggestion(reply, location, nowMs(), shotAzimuthDeg());
}

const SERVER_REFUSALS: Readonly<Record<string, string>> = {
  environment_provider_unavailable:
    'The weather provider is temporarily unavailable. Your manual values are unchanged.',
  environment_provider_response_invalid:
    'The weather provider returned unusable data. Your manual values are unchanged.',
  environment_coordinates_invalid: 'The device location could not be used. Try requesting a fresh position.',
};

/** Who stands on a mountain can still tell how high. */
const WITHOUT_RECEPTION =
  'The weather comes from your server, which can’t be reached now. Your manual values are unchanged. If you don’t know the pressure, enter your altitude there, with its unit.';

/** Why there is no suggestion, in the one sentence that the card shows. */
export function describeEnvironmentSuggestionError(error: unknown): string {
  // Accepts any thrown value, null and undefined included. Codes set while finding the phone
  // aren't in the table, so those errors fall through to their own message.
  const code = textOf((error as { code?: unknown } | null)?.code).trim();
  // A plain lookup would also find inherited names such as "constructor" and return something that
  // is no sentence.
  if (Object.hasOwn(SERVER_REFUSALS, code)) return SERVER_REFUSALS[code] as string;
  // Must come before the error's own text, which would otherwise hide the advice about entering an
  // altitude.
  if (isUnreachable(error)) return WITHOUT_RECEPTION;
  return (
    errorText(error, '') ||
    'The environment suggestion could not be loaded. Your manual values are unchanged.'
  );
}
