import { PageIntro } from '../ui/PageIntro';

/** The page of a subject that comes in a later version: it says so. */
export const laterPage = (title: string, sentence: string) => () => (
  <PageIntro body={sentence} title={title} />
);
