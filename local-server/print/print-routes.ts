/*
 * Turns an HTML document and a page size in points into a PDF file, with the number of pages in a
 * header. The body is read up to the size limit and its members are checked before the printer
 * gets them, so a bad order takes no turn. The account's id goes along as the customer who waits.
 */
import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { plainValue } from '../json-members';
import { MEGABYTE, Refusal, readMembers } from '../requests';

const LARGEST_DOCUMENT_MB = 50;
const TOO_LARGE = `This document is larger than the ${LARGEST_DOCUMENT_MB} MB that the server prints at once. Print fewer pages or photos at a time.`;
/** 200 inches: the largest page a PDF may have. */
const LARGEST_PAGE_PT = 14_400;

function requirePageSize(value: unknown): number {
  // 14400 itself passes and 0 does not. NaN fails both comparisons, and a number sent as a string
  // is refused too.
  if (typeof value === 'number' && value > 0 && value <= LARGEST_PAGE_PT) return value;
  throw new Refusal(422, `The page size must lie between 0 and ${LARGEST_PAGE_PT} points.`);
}

/** The phone makes its PDF files itself; the browser form has them made here. */
export const printRoutes: ApiRoutes = ({ printer }) =>
  new Hono<ApiEnv>().post('/local/print', async (context) => {
    const members = await readMembers(
      context,
      ['html', 'widthPt', 'heightPt'],
      LARGEST_DOCUMENT_MB * MEGABYTE,
      TOO_LARGE,
    );
    const html = plainValue(members.html);
    if (typeof html !== 'string' || !html) throw new Refusal(422, 'There is no document to print.');
    const order = {
      html,
      widthPt: requirePageSize(plainValue(members.widthPt)),
      heightPt: requirePageSize(plainValue(members.heightPt)),
    };
    const { pdf, pageCount } = await printer.print(order, context.get('account').id);
    context.get('makeRoom')?.(pdf.length);
    return context.body(pdf, 200, { 'Content-Type': 'application/pdf', 'Page-Count': String(pageCount) });
  });
