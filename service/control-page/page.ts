/*
 * Renders the control page from the service's records, clock and ordered faults, without changing
 * them. renderPage lays out the sections and calls a small function for each form, row or ticket.
 * There is no script: the buttons submit plain forms, and the names of their fields have to match
 * those that the POST routes read. The html template escapes the texts put into it, so what users
 * wrote in tickets appears as text and not as markup.
 */
import { html } from 'hono/html';
import { progressOf } from '../generation-tasks.ts';
import { decimalPoints } from '../points.ts';
import type { Account, Charge, Ticket } from '../records.ts';
import type { Service } from '../service.ts';
import { readyFaults } from './ready-faults.ts';

/**
 * Limits the rows only. Older charges still count when chargeRow looks for repeated requests.
 */
const newestCharges = 50;

/**
 * Goes through the template's escaping like other strings, so it has to do without quotes,
 * ampersands and angle brackets; a child selector would arrive broken.
 */
const style = `
  body { font: 14px/1.5 system-ui, sans-serif; max-width: 1100px; margin: 24px auto; padding: 0 16px; color: #222 }
  h2 { margin: 32px 0 8px; font-size: 16px }
  table { border-collapse: collapse; width: 100% }
  th, td { text-align: left; padding: 6px 12px 6px 0; border-bottom: 1px solid #ddd }
  form { display: flex; flex-wrap: wrap; gap: 8px; align-items: center }
  td form { display: inline-flex }
  input { font: inherit; width: 90px; padding: 3px 6px }
  button { font: inherit; padding: 4px 10px; cursor: pointer }
  .text { white-space: pre-wrap }
  .wrong { color: #b00020; font-weight: 600 }
`;

/**
 * The template prints nothing for false, which is why a condition with && can stand in it. Tickets
 * and charges appear newest first, and reverse works in place, so it is applied to the copies that
 * map and slice make; on the records themselves it would turn their order around with each visit.
 * Of 60 charges the last 50 are shown. The largest step of the clock, 1440 minutes, is a day.
 */
export function renderPage(service: Service) {
  const { state, clock } = service;
  return html`<!doctype html>
    <html lang="en">
      <meta charset="utf-8" />
      <title>Stand-in service</title>
      <style>
        ${style}
      </style>
      <h1>Stand-in of the cloud service</h1>

      <h2>The next request that costs points</h2>
      ${faultForm()} ${orderedFaults(service)}

      <h2>Time</h2>
      <form method="post" action="/time">
        The service's clock says ${new Date(clock.now()).toLocaleString('sv')}. Go on by
        ${[1, 10, 60, 1440].map((minutes) => html`<button name="minutes" value="${minutes}">${minutes} min</button>`)}
      </form>

      <h2>Accounts</h2>
      <table>
        <tr>
          <th>Account</th>
          <th>Signed in</th>
          <th>Points</th>
        </tr>
        ${state.records.accounts.map((account) => accountRow(service, account))}
      </table>

      <h2>Tickets</h2>
      ${state.records.tickets.length === 0 && html`<p>Nobody has asked anything.</p>`}
      ${state.records.tickets.map((ticket) => ticketForm(service, ticket)).reverse()}

      <h2>Charges</h2>
      <table>
        <tr>
          <th>Time</th>
          <th>Account</th>
          <th>Request</th>
          <th>Model</th>
          <th>Task</th>
          <th>Points</th>
        </tr>
        ${state.records.charges
          .slice(-newestCharges)
          .reverse()
          .map((charge) => chargeRow(service, charge))}
      </table>
    </html>`;
}

/**
 * One form with many submit buttons: a click sends the id, the number of times and the label of
 * the button that was pressed.
 */
function faultForm() {
  return html`<form method="post" action="/faults">
    <label>Request id <input name="request" placeholder="any" style="width: 260px" /></label>
    <label>Times <input name="times" type="number" min="1" value="1" /></label>
    <div>
      ${readyFaults.map(({ label }) => html`<button name="fault" value="${label}">${label}</button> `)}
    </div>
  </form>`;
}

/**
 * The number in front is how often the fault is still to strike, and the JSON shows its fields as
 * they were ordered. The button to clear appears only if there is something to clear.
 */
function orderedFaults({ faults }: Service) {
  const ordered = faults.list();
  if (ordered.length === 0) return html`<p>Nothing is ordered.</p>`;
  return html`<ul>
      ${ordered.map(({ fault, left }) => html`<li>${left} × ${JSON.stringify(fault)}</li>`)}
    </ul>
    <form method="post" action="/faults/clear"><button>Clear all</button></form>`;
}

function accountRow({ state }: Service, account: Account) {
  const { id, username, name, image, video } = account;
  // Replaced sessions stay in the records, so finding one isn't enough: after a take-over the
  // account has to read 'no' until it gets a fresh session.
  const isSignedIn = state.records.sessions.some((session) => session.accountId === id && !session.replaced);
  // Points can be set only on an account that is billed to itself. For others the page names the
  // account that pays, as its points are the ones that matter.
  const pays = account.billingId === id;
  return html`<tr>
    <td>${username} (${name})</td>
    <td>
      ${
        isSignedIn
          ? html`<form method="post" action="/take-over">
              <button name="account" value="${id}">Sign in on another device</button>
            </form>`
          : 'no'
      }
    </td>
    <td>
      ${
        pays
          ? html`<form method="post" action="/points">
              <label>image <input name="image" value="${decimalPoints(image)}" /></label>
              <label>video <input name="video" value="${decimalPoints(video)}" /></label>
              <button name="account" value="${id}">Set</button>
            </form>`
          : `paid by ${state.account(account.billingId).username}`
      }
    </td>
  </tr>`;
}

/**
 * The button carries the ticket's id, so the form needs no hidden field. The text class keeps the
 * line breaks of a message.
 */
function ticketForm({ state }: Service, { id, accountId, title, messages }: Ticket) {
  return html`<details>
    <summary>${id} ${state.account(accountId).username}: ${title}</summary>
    ${messages.map(({ sender, content }) => html`<p><b>${sender}</b> <span class="text">${content}</span></p>`)}
    <form method="post" action="/answer">
      <input name="content" placeholder="Answer" style="width: 400px" />
      <button name="ticket" value="${id}">Send</button>
    </form>
  </details>`;
}

function chargeRow(service: Service, charge: Charge) {
  const { state } = service;
  const { tasks, charges } = state.records;
  // May find nothing; the cells for model and progress then stay empty.
  const task = tasks.find((one) => one.id === charge.taskId);
  // All runs of a canvas card carry the same id.
  const isRepeated =
    task?.route !== 'canvas' && charges.filter((one) => one.clientRequestId === charge.clientRequestId).length > 1;
  // The count includes the charge itself, hence more than one: two charges with the id r1 mark
  // both rows. Charges that were given back count too.
  const warning = isRepeated ? html`<span class="wrong">sent more than once</span>` : '';
  return html`<tr>
    <td>${new Date(charge.at).toLocaleTimeString('sv')}</td>
    <td>${state.account(charge.accountId).username}</td>
    <td>${charge.clientRequestId} ${warning}</td>
    <td>${task?.model}</td>
    <td>${task && progressOf({ state }, task)}</td>
    <td>${decimalPoints(charge.points)} ${charge.refunded ? 'given back' : ''}</td>
  </tr>`;
}
