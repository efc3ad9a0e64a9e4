/*
 * Fetches the recharge packages, files a request for one of them and uploads the proof of payment.
 */
import { refusable, type Send, whole } from './send.ts';
import { postFile } from './uploads.ts';

export const rechargeMethods = (send: Send) => ({
  fetchRechargePackages: () => send.get('/client/recharge/packages?include_video=true', { ...whole, ...refusable }),
  // Only the package id is sent, as trimmed text: 7 becomes '7'.
  submitRechargeRequest: async ({ package_id }: { package_id: string | number }) =>
    send.post('/client/recharge/requests', { package_id: String(package_id).trim() }),
  uploadRechargeProof: (file: Blob) => postFile(send, '/client/recharge/proof', file, 'recharge_proof'),
});
