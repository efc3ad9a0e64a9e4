/*
 * Serves a page on loopback that shows the service's state and changes it through forms. The page
 * is rendered anew on each visit. A form goes through action, which reads its fields, changes
 * state, faults or clock in place and sends the browser back to the page. These objects are the
 * service's own, so a change takes effect there without a restart.
 */
import type { AddressInfo } from 'node:net';
import { serve } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import { csrf } from 'hono/csrf';
import { hundredths } from '../points.ts';
import type { Service } from '../service.ts';
import { answerTicket } from '../tickets.ts';
import { renderPage } from './page.ts';
import { readyFaults } from './ready-faults.ts';

interface ControlPage {
  address: string;
  stop(): void;
}

/** A page for this machine alone, to see what the service knows and to order trouble by hand. */
export async function startControlPage(service: Service): Promise<ControlPage> {
  const { state, faults, clock } = service;
  const app = new Hono();
  // Other pages in the same browser must not press these buttons.
  app.use(csrf());

  app.get('/', (c) => c.html(renderPage(service)));

  // A missing field reads as an empty text. act has to finish its work synchronously, because the
  // redirect follows at once and the page should show the change. Status 303 makes the browser
  // come back with GET, so a reload doesn't send the form again.
  const action = (path: string, act: (field: (name: string) => string) => void) =>
    app.post(path, async (c: Context) => {
      const form = await c.req.formData();
      act((name) => String(form.get(name) ?? '').trim());
      return c.redirect('/', 303);
    });

  action('/faults', (field) => {
    const clientRequestId = field('request');
    const chosen = readyFaults.find(({ label }) => label === field('fault'));
    // An unknown label orders nothing. The id is added only if one was typed in, and a count that
    // is empty, zero or unreadable becomes 1.
    for (const fault of chosen?.faults ?? []) {
      faults.order({ ...fault, ...(clientRequestId && { clientRequestId }), times: Number(field('times')) || 1 });
    }
  });
  action('/faults/clear', () => faults.clear());
  action('/time', (field) => clock.advance(Number(field('minutes')) * 60_000));
  action('/points', (field) => {
    const account = state.account(Number(field('account')));
    // ?? instead of || lets 0 be set as a real amount.
    account.image = hundredths(field('image')) ?? account.image;
    account.video = hundredths(field('video')) ?? account.video;
    state.save();
  });
  action('/answer', (field) => answerTicket(state, field('ticket'), field('content')));
  action('/take-over', (field) => {
    for (const session of state.records.sessions) {
      // Sessions are marked and not removed; the page then no longer counts the account as signed
      // in.
      if (session.accountId === Number(field('account'))) session.replaced = true;
    }
    state.save();
  });

  // Port 0 lets the system pick a free one, which is known only once the server listens.
  const server = serve({ fetch: app.fetch, hostname: '127.0.0.1', port: 0 });
  await new Promise<void>((ready, failed) => {
    server.once('listening', ready);
    server.once('error', failed);
  });
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    // Ends the listening but doesn't wait for open connections.
    stop: () => void server.close(),
  };
}
