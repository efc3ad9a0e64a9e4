import { Button, Message } from '../../ui/index.ts';
import type { PendingRechargeTicket } from '../recharge/pending-ticket.ts';

type RechargeBannerProps = { request: PendingRechargeTicket; onClose: () => void };

/** Greets whoever has just asked for points: the request left together with the proof of its payment. */
export function RechargeBanner({ request: { ticketId, message }, onClose }: RechargeBannerProps) {
  return (
    <Message
      tone="info"
      action={
        <Button size="s" onClick={onClose}>
          我知道了
        </Button>
      }
    >
      <b>充值工单{ticketId && ` ${ticketId} `}已创建</b>
      <br />
      付款截图已提交，请等待管理员核对入账。
      {message && (
        <>
          <br />
          {message}
        </>
      )}
    </Message>
  );
}
