/*
 * Feeds the notice parsers with replies spread from a few valid ones. Each refused status differs
 * from a valid one in a single member, and the expected message shows which check caught it.
 */
import { expect, test } from 'vitest';
import {
  isProvisionalLegalNotice,
  parseAcceptLegalAccessResponse,
  parseLegalAccessCurrentResponse,
} from './notice';

/**
 * Only the shape matters, 64 lowercase hex digits: the parser does not hash the text to compare.
 */
const DIGEST = 'a'.repeat(64);
const NOTICE = {
  kind: 'beta_copyright_ip_acknowledgement',
  version: '2',
  title: 'Copyright',
  bodyText: ' Yours to use. ',
  textSha256: DIGEST,
};
/**
 * The capitals and the +02:00 offset are there to be normalised: the id comes back in lower case,
 * and 08:00 at +02:00 as 06:00 UTC.
 */
const ACKNOWLEDGEMENT = {
  accountId: 'BFC91708-6f9f-5468-87ef-fbac43c771b5',
  noticeVersion: '2',
  textSha256: DIGEST,
  acceptedAt: '2026-05-01T08:00:00+02:00',
};
const ACCEPTED = {
  capability: 'beta-legal-access-v1',
  enabled: true,
  state: 'accepted',
  notice: NOTICE,
  acknowledgement: ACKNOWLEDGEMENT,
};
const REQUIRED = { ...ACCEPTED, state: 'required', acknowledgement: null };
/**
 * Takes its null acknowledgement from REQUIRED; a disabled status must have neither notice nor
 * acknowledgement.
 */
const NONE = { ...REQUIRED, enabled: false, state: 'not_required', notice: null };

test('reads whether the notice is accepted', () => {
  expect(parseLegalAccessCurrentResponse(ACCEPTED)).toMatchObject({
    notice: { bodyText: 'Yours to use.' },
    acknowledgement: {
      accountId: 'bfc91708-6f9f-5468-87ef-fbac43c771b5',
      acceptedAt: '2026-05-01T06:00:00.000Z',
    },
  });
  for (const status of [REQUIRED, NONE]) {
    expect(parseLegalAccessCurrentResponse(status).state).toBe(status.state);
  }
});

// The title has 241 characters, one more than allowed. A digest in capitals is refused, although
// an account id in capitals is accepted, and the extra `html` member is refused even though it is
// empty.
test.each([
  [{ ...ACCEPTED, capability: 'v2' }, 'The legal-access API returned an unsupported capability.'],
  [{ ...NONE, notice: NOTICE }, 'A disabled legal-access capability returned protected notice state.'],
  [{ ...REQUIRED, notice: { ...NOTICE, title: 'a'.repeat(241) } }, 'Legal notice title is too long.'],
  [{ ...REQUIRED, notice: { ...NOTICE, textSha256: 'A'.repeat(64) } }, 'The legal notice hash is invalid.'],
  [{ ...REQUIRED, notice: { ...NOTICE, html: '' } }, 'Legal notice returned an unexpected contract.'],
  [
    { ...REQUIRED, acknowledgement: ACKNOWLEDGEMENT },
    'A required legal notice cannot already contain an acknowledgement.',
  ],
  [
    { ...ACCEPTED, notice: { ...NOTICE, version: '3' } },
    'The active notice does not match its server acknowledgement.',
  ],
])('refuses a status that is no clear answer: %#', (status, message) => {
  expect(() => parseLegalAccessCurrentResponse(status)).toThrow(message);
});

test('takes nothing but a plain yes for an acceptance', () => {
  const { capability, acknowledgement } = ACCEPTED;
  // The acknowledgement is valid, so the state alone causes the refusal.
  const reply = { capability, state: 'required', acknowledgement };
  expect(() => parseAcceptLegalAccessResponse(reply)).toThrow('did not confirm acceptance');
});

test('marks a notice that its authors have not finished', () => {
  const notice = parseLegalAccessCurrentResponse(REQUIRED).notice!;
  expect(isProvisionalLegalNotice(notice)).toBe(false);
  // The marker is found in the body alone and in other letter case.
  expect(isProvisionalLegalNotice({ ...notice, bodyText: 'Draft: legal review required.' })).toBe(true);
});
