/** A lost connection is a `TypeError` with these words, whatever the phone or the browser calls it. */
const CONNECTION_LOST = 'Network request failed';

export async function namingLostConnection<Reply>(
  reply: Promise<Reply>,
  signal?: AbortSignal | null,
): Promise<Reply> {
  try {
    return await reply;
  } catch (error) {
    if (signal?.aborted) throw error;
    throw new TypeError(CONNECTION_LOST, { cause: error });
  }
}
