import type { Session } from '../../core/session';
import type { DocumentStore } from '../../document/document-store';
import { keptApart } from './kept-apart';

interface TellPorts {
  documents: Pick<DocumentStore, 'latest' | 'subscribe'>;
  session: Pick<Session, 'getState' | 'report'>;
}

/** Tells what two phones have entered so that it can't stand as one. Whichever of them settles it, that is over then. */
export function tellApart({ documents, session }: TellPorts, sentences: readonly string[]): void {
  const news = sentences.join(' ');
  const takeBack = session.report(news);
  const end = documents.subscribe(() => {
    const isShown = session.getState().statusLine === news;
    if (isShown && keptApart(documents.latest()).some((sentence) => sentences.includes(sentence))) return;
    takeBack();
    end();
  });
}
