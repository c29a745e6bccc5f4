/** A lost connection is a `TypeError` with these words, whatever the phone or the browser calls it. Users read them. */
const CONNECTION_LOST = 'The server could not be reached. Check your connection.';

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
