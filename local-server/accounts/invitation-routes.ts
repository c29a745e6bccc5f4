/*
 * Lets the owner invite people by email address and manage those invitations. The routes check
 * what was sent and leave the rules about status to `invitations`. Creating and reissuing also
 * return the new code and an address at which the friend can register.
 */
import { type Context, Hono } from 'hono';
import { isThisMachine } from '../../src/shared/server-address';
import type { ApiEnv, ApiRoutes } from '../api';
import { readRecord } from '../requests';
import { ownerOnly } from './access';
import { requireEmail } from './given-details';

export const invitationRoutes: ApiRoutes = ({ accounts, invitations, visitors }) => {
  /** Where a friend registers: the owner's own way here, unless that leads nowhere from another machine. */
  function registrationUrl(context: Context<ApiEnv>): string | null {
    // An owner who works on the server's own machine may have come by an address like localhost,
    // which would lead a friend to the friend's own device. The public origin is given then, or
    // null if none is set.
    const address = visitors.wayHere(context);
    return isThisMachine(new URL(address).hostname) ? (visitors.publicOrigin ?? null) : address;
  }

  // In Hono this pattern matches plain `/invites` too, so the owner check covers the list as well.
  // It reads the account from the context, where the sign-in check must have put it before.
  return new Hono<ApiEnv>()
    .use('/invites/*', ownerOnly)

    .get('/invites', (context) => context.json({ invitations: invitations.list() }))

    .post('/invites', async (context) => {
      const email = requireEmail((await readRecord(context)).email);
      // An invitation to a taken address would be of no use: creating the account would be
      // refused.
      accounts.requireFreeEmail(email);
      const issued = invitations.create(email);
      return context.json({ ...issued, registrationUrl: registrationUrl(context) }, 201);
    })

    .post('/invites/:id/reissue', (context) => {
      const issued = invitations.reissue(context.req.param('id'));
      return context.json({ ...issued, registrationUrl: registrationUrl(context) });
    })

    .post('/invites/:id/revoke', (context) =>
      context.json({ invitation: invitations.revoke(context.req.param('id')) }),
    )

    .post('/invites/:id/share-events', async (context) => {
      // Any channel other than 'email' is noted as the share sheet.
      const { channel } = await readRecord(context);
      return context.json({
        invitation: invitations.noteSharing(context.req.param('id'), channel === 'email'),
      });
    });
};
