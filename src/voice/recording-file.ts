/** Shorter recordings hold no command, and some phones can't save them. */
export const VOICE_CAPTURE_MIN_MS = 700;

export const hasUsableVoiceDuration = (durationMs: number): boolean =>
  Number.isFinite(durationMs) && durationMs >= VOICE_CAPTURE_MIN_MS;

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  m4a: 'audio/mp4',
  mp4: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  webm: 'audio/webm',
  mp3: 'audio/mpeg',
  ogg: 'audio/ogg',
};

/** The name and media type under which the server gets a recording. */
export function recordingUploadMetadata(uri: string): { fileName: string; mimeType: string } {
  const [path = ''] = uri.split(/[?#]/);
  const fileName = decodeURIComponent(path.slice(path.lastIndexOf('/') + 1)) || 'range-command.m4a';
  const [, ending = 'm4a'] = /\.([a-z\d]+)$/.exec(fileName.toLowerCase()) ?? [];
  return { fileName, mimeType: MEDIA_TYPES[ending] ?? 'application/octet-stream' };
}

/** How many bytes a Base64 text stands for. */
export function base64ByteLength(base64: string): number {
  const text = base64.replace(/\s/g, '');
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0;
  return Math.max(0, Math.floor((text.length * 3) / 4) - padding);
}

export interface RecordingUpload {
  base64: string;
  /** The same again, under the name that older servers know. */
  audioBase64: string;
  mimeType: string;
  fileName: string;
  durationMs: number;
  byteLength: number;
  silenceSeconds: number;
}
