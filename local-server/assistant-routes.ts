import { Hono } from 'hono';
import { ownerOnly } from './accounts/access';
import type { ApiEnv, ApiRoutes } from './api';
import { givenText, Refusal, readRecord } from './requests';

const TABLE = 'CREATE TABLE IF NOT EXISTS settings (name TEXT PRIMARY KEY, value TEXT NOT NULL)';

export const assistantRoutes: ApiRoutes = ({ database }) => {
  database.exec(TABLE);
  const isConfigured = () => database.first(`SELECT 1 FROM settings WHERE name = 'ai'`) !== null;

  return (
    new Hono<ApiEnv>()
      .get('/beta/status', (context) => context.json({ aiConfigured: isConfigured() }))

      // No AI service is called from here, so only the fact that a key was given is kept.
      .on('POST', ['/beta/settings/ai', '/beta/ai/config'], ownerOnly, async (context) => {
        const { apiKey } = await readRecord(context);
        if (!givenText(apiKey).trim()) throw new Refusal(422, 'Enter the key.');
        database.run(`INSERT OR REPLACE INTO settings (name, value) VALUES ('ai', 'configured')`);
        return context.json({ aiConfigured: true });
      })

      // Nothing to store: the decision arrives with the record.
      .post('/beta/proposals/:id/:decision{approve|reject}', (context) => context.body(null, 204))
  );
};
