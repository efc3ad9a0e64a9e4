import { sendToFirst } from './moved-routes.ts';
import { path } from './path.ts';
import { type Body, refusable, type Send } from './send.ts';

export const subAccountMethods = (send: Send) => ({
  updateSubaccount: async (id: string | number, body: Body) =>
    sendToFirst(
      send,
      [
        ['PATCH', path`/account/subaccounts/${id}`, body],
        ['PUT', path`/account/subaccounts/${id}`, body],
      ],
      refusable,
    ),

  /** A service that can't delete disables the account. */
  deleteSubaccount: async (id: string | number) =>
    sendToFirst(
      send,
      [
        ['DELETE', path`/account/subaccounts/${id}`],
        ['POST', path`/account/subaccounts/${id}/delete`],
        ['POST', path`/account/subaccounts/${id}/disable`],
      ],
      refusable,
    ),
});
