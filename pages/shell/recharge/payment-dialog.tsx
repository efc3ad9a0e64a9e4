/*
 * Shows the payment details of a draft, collects screenshots and turns them into a ticket. The
 * chosen files go through submitRecharge, and the ticket that comes back is stored, shown in place
 * of the draft and reported to the parent. One state value decides what is locked along the way. A
 * failure sets it back to 'open' and keeps the files for another try.
 */
import { useRef, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { openExternalLink } from '../../core/base/external-links.ts';
import { finishBeforeClosing } from '../../core/base/window-closing.ts';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { Button, CloseButton, Dialog, Facts, LinkButton, Message, SectionHead } from '../../ui/index.ts';
import { failed, type Outcome, OutcomeMessage, refused, succeeded } from '../outcome.tsx';
import { type PendingRechargeTicket, storePendingRechargeTicket } from './pending-ticket.ts';
import s from './recharge.module.css';
import { submitRecharge } from './submit-recharge.ts';

/**
 * The parent decides whether the dialog is there: onClose and onOpenTickets ask it to act, while
 * onSubmitted only reports and leaves the dialog open on its result.
 */
type PaymentDialogProps = {
  draft: PendingRechargeTicket;
  apiClient: ApiClient;
  onClose: () => void;
  onSubmitted: (ticket: PendingRechargeTicket) => void;
  onOpenTickets: () => void;
};

/** Shows how to pay and takes the proof: only then the service hears of it. */
export function PaymentDialog({ draft, apiClient, onClose, onSubmitted, onOpenTickets }: PaymentDialogProps) {
  // Taken once, on the first render. The submission may end after another account has signed in,
  // and the ticket must still be stored under the account that paid.
  const [account] = useState(currentAccountScope);
  // The prop only gives the starting value. A later change of it does not reach an open dialog.
  const [ticket, setTicket] = useState(draft);
  const [proofs, setProofs] = useState<readonly File[]>([]);
  const [message, setMessage] = useState<Outcome>();
  const [state, setState] = useState<'open' | 'submitting' | 'submitted'>('open');
  const isSubmitted = state === 'submitted';
  const payment = useRef<HTMLDivElement>(null);

  async function submit() {
    // Both refusals return before the state changes, so the dialog stays open for input and
    // nothing has to be undone.
    if (!ticket.packageId) return setMessage(refused('套餐信息缺失，请关闭弹窗后重新选择套餐。'));
    if (proofs.length === 0) return setMessage(refused('请先选择付款截图。'));
    setState('submitting');
    setMessage(undefined);
    try {
      // Makes the closing of the window wait for the upload and the ticket together, because
      // submitRecharge covers both in one promise.
      const submitted = await finishBeforeClosing(submitRecharge(apiClient, ticket, proofs));
      // Stored before the parent is told, so that whatever onSubmitted sets off can already find
      // the record.
      storePendingRechargeTicket(submitted, account);
      setTicket(submitted);
      // The emptied list also switches off the question about unsaved screenshots, so from here on
      // the dialog closes at once.
      setProofs([]);
      setState('submitted');
      setMessage(succeeded('充值工单已提交，请等待管理员核对入账。'));
      onSubmitted(submitted);
    } catch (error) {
      setState('open');
      setMessage(failed(error, '充值工单提交失败。'));
    }
  }

  return (
    <Dialog
      title="充值付款"
      note="请扫码付款，付款完成后上传截图，管理员核对后入账。"
      unsaved={
        proofs.length > 0 && {
          title: '付款截图还没有提交',
          body: '现在关闭，选好的截图不会保留，管理员也收不到这次付款。',
          stay: '继续上传',
        }
      }
      size="l"
      focus={payment}
      locked={state === 'submitting'}
      onClose={onClose}
      aside={<CloseButton>关闭</CloseButton>}
      actions={
        <>
          {isSubmitted && ticket.ticketId && (
            <Button
              kind="primary"
              onClick={() => {
                // Written once more before leaving, so that this ticket is the one waiting even if
                // the record has been cleared or replaced since the submission.
                storePendingRechargeTicket(ticket, account);
                onOpenTickets();
              }}
            >
              进入工单中心
            </Button>
          )}
          <Button
            kind="primary"
            disabled={isSubmitted || proofs.length === 0}
            busy={state === 'submitting' && '正在提交工单'}
            onClick={submit}
          >
            {isSubmitted ? '已提交' : '提交付款截图'}
          </Button>
        </>
      }
    >
      <div ref={payment} tabIndex={-1} className={s.payment}>
        <QrCode ticket={ticket} onFailed={(error) => setMessage(failed(error))} />
        <div className={s.status}>
          <Facts items={statusOf(ticket, isSubmitted)} />
          <b>{ticket.message}</b>
        </div>
      </div>
      <ProofChoice
        proofs={proofs}
        disabled={state !== 'open'}
        onChoose={(files) => {
          // A new choice replaces the earlier files instead of adding to them, and the message
          // about the last attempt goes with them.
          setProofs(files);
          setMessage(undefined);
        }}
      />
      <OutcomeMessage outcome={message} />
    </Dialog>
  );
}

/**
 * Rows without a value drop out. A fresh draft has '' for both numbers, so 工单号 and 申请号 appear only
 * once the service has given them. A wallet that is not set counts as the one for pictures.
 */
function statusOf(ticket: PendingRechargeTicket, isSubmitted: boolean) {
  return [
    { label: '工单状态：', value: isSubmitted ? '已提交' : '待上传付款截图' },
    { label: '工单号：', value: ticket.ticketId },
    { label: '申请号：', value: ticket.requestId },
    { label: '套餐：', value: ticket.packageName },
    { label: '到账钱包：', value: ticket.walletType === 'video' ? '视频点数' : '图片点数' },
    { label: '付款金额：', value: ticket.paymentAmount && <b>{ticket.paymentAmount}</b> },
    { label: '收款信息：', value: ticket.paymentAccount },
  ].filter(({ value }) => value);
}

/**
 * The picture and the link are independent of each other: a package may have either, both or
 * neither. A link that fails to open is reported through onFailed and ends up in the message of
 * the dialog.
 */
function QrCode({ ticket, onFailed }: { ticket: PendingRechargeTicket; onFailed: (error: unknown) => void }) {
  const { paymentQrUrl, paymentUrl } = ticket;
  // While this is set, the picture is taken out of the page. Clearing it mounts a new element,
  // which makes the browser try the address again.
  const [isUnread, setUnread] = useState(false);
  return (
    <figure className={s.qr}>
      <figcaption>付款二维码</figcaption>
      {paymentQrUrl && !isUnread && (
        <img src={paymentQrUrl} alt="付款二维码" draggable={false} onError={() => setUnread(true)} />
      )}
      {!paymentQrUrl && <Message tone="warning">服务端套餐未返回付款二维码，请刷新套餐或联系管理员配置。</Message>}
      {isUnread && (
        <>
          <Message tone="warning">付款二维码加载失败，请检查网络后重试</Message>
          <Button size="s" onClick={() => setUnread(false)}>
            重新加载
          </Button>
        </>
      )}
      {paymentUrl && <LinkButton onClick={() => openExternalLink(paymentUrl).catch(onFailed)}>打开付款链接</LinkButton>}
    </figure>
  );
}

type ProofChoiceProps = { proofs: readonly File[]; disabled: boolean; onChoose: (files: File[]) => void };

/**
 * Keeps no files of its own, and the parent passes back what onChoose gave it. Sizes are whole KB
 * but at least 1: 300 bytes round to 0 and show as 1 KB, 1536 bytes show as 2 KB.
 */
function ProofChoice({ proofs, disabled, onChoose }: ProofChoiceProps) {
  return (
    <section className={s.proofs}>
      <SectionHead title="上传付款截图" />
      <p className="hint">支持 PNG / JPG / JPEG / WEBP。上传截图后才会创建充值工单并提交给管理员。</p>
      <PictureDropTarget title="选择截图" disabled={disabled} onFiles={onChoose} />
      <ul>
        {proofs.map((file) => (
          <li key={`${file.name} ${file.lastModified}`} ref={keepInSight}>
            <span className="cut" title={file.name}>
              {file.name}
            </span>
            <span className="num">{Math.max(1, Math.round(file.size / 1024))} KB</span>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Stands outside the component so that React gets the same function on each render and calls it
 * only when a row comes or goes. An inline function would scroll on every render. The null arrives
 * when a row is removed.
 */
const keepInSight = (proof: HTMLElement | null) => proof?.scrollIntoView({ block: 'nearest' });
