/*
 * Drives the payment dialog in a browser with a fake client, from choosing a screenshot through a
 * cancelled close and the submission to the final close. The upload hangs on a promise that the
 * test resolves itself, so the dialog can be examined while a submission is still under way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { readyToClose } from '../../core/base/window-closing.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { PaymentDialog } from './payment-dialog.tsx';

beforeEach(() => void beginAccountScope({ actor_user_id: 7 }));

test('the proof of a payment is not lost by a slip of the hand until it has been handed in', async () => {
  const onClose = vi.fn();
  const createTicket = vi.fn(async () => ({}));
  let uploaded = () => {};
  const upload = new Promise<void>((done) => (uploaded = done));
  const uploadRechargeProof = () => upload.then(() => ({ url: 'https://up.example/1' }));
  const client = { uploadRechargeProof, createTicket };
  const draft = {
    ticketId: '',
    requestId: '',
    packageId: 'p1',
    packageName: '图片 1000 点',
    message: '',
    createdAt: '',
  };
  const payment = { paymentQrUrl: '', paymentUrl: '', paymentAccount: '', paymentAmount: '¥99' };
  render(
    <Layer>
      <PaymentDialog
        draft={{ ...draft, ...payment }}
        apiClient={client as unknown as ApiClient}
        onClose={onClose}
        onSubmitted={vi.fn()}
        onOpenTickets={vi.fn()}
      />
    </Layer>,
  );
  const proof = new File(['x'], '付款截图.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('选择截图'), proof);
  // With a file chosen, 关闭 only raises a question, and 继续上传 answers it by staying. The file must
  // still be listed afterwards.
  for (const name of ['关闭', '继续上传']) await page.getByRole('button', { name, exact: true }).first().click();
  await expect.element(page.getByText('付款截图.png')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();

  await page.getByRole('button', { name: '提交付款截图' }).click();
  // The wait begins before the upload is released. A count of 1 therefore shows that closing the
  // window held out until the ticket was created, not merely until the upload was done.
  const ticketsAtTheEnd = readyToClose().then(() => createTicket.mock.calls.length);
  setTimeout(uploaded);
  expect(await ticketsAtTheEnd).toBe(1);
  await expect.element(page.getByRole('button', { name: '已提交' })).toBeVisible();
  // The submission has emptied the list of files, so Escape closes without a question.
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});
