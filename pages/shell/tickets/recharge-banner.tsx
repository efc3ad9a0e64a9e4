import { Button, Message } from '../../ui/index.ts';
import type { PendingRechargeTicket } from '../recharge/pending-ticket.ts';

type RechargeBannerProps = { request: PendingRechargeTicket; onClose: () => void };

/** Greets whoever has just asked for points. */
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
      请打开对应工单详情，按管理员说明扫码付款；付款完成后在右侧“追加回复”中上传付款截图。
      {message && (
        <>
          <br />
          {message}
        </>
      )}
    </Message>
  );
}
