/*
 * Lists the packages of points that can be bought and takes requests for one of them. Both routes
 * build the groups through the same function, so a request is checked against the very list that a
 * client is shown. The image and video packages are fixed when the module loads, while the
 * seasonal one is made anew for each call because its end depends on the clock. A request stores
 * nothing here: it only looks up the id and sends it back.
 */
import { bodyOf, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';

/**
 * The extras are spread last, so one that has the name of a basic field would replace it. The
 * price becomes text with two decimals: 239.9 turns into ¥239.90.
 */
const offer = (package_id: string, name: string, points: number, price: number, valid_days: number, more = {}) => ({
  package_id,
  name,
  points,
  amount: `¥${price.toFixed(2)}`,
  valid_days,
  ...more,
});

const inImagePoints = [
  offer('IMG-100', '体验包', 100, 99, 90, { subtitle: '约 100 张商品图，适合先试一个品类' }),
  offer('IMG-500', '店铺包', 500, 459, 365, {
    subtitle: '主图、白底图和详情页，够用一个上新季',
    primary: true,
    bonus_label: '多送 20 点',
  }),
  offer('IMG-2000', '团队包', 2000, 1699, 365, {
    subtitle: '多个子账号共用，额度可分配',
    recommend: true,
    badge: '多人店铺',
  }),
];

const inVideoPoints = [
  offer('VID-200', '短视频包', 200, 198, 180, { subtitle: '约 40 条 10 秒商品视频' }),
  offer('VID-1000', '矩阵包', 1000, 899, 365, { subtitle: '多店铺、多账号持续更新', recommend: true }),
].map((offered) => ({ ...offered, wallet_type: 'video' }));

export function rechargeRoutes(app: Routes, { state, mediaAddress }: ServiceContext): void {
  const groups = () => {
    // Five days on from the service's own clock, cut to the date in UTC. The end therefore moves
    // along whenever that clock does.
    const inFiveDays = new Date(state.clock.now() + 5 * 86_400_000).toISOString().slice(0, 10);
    const soldOut = offer('IMG-NEW', '上新周特惠', 300, 239.9, 60, {
      subtitle: '每个主账号一次',
      package_type: 'temporary',
      end_at: inFiveDays,
      limit_per_user: 1,
      can_purchase: false,
      unavailable_reason: '本期名额已满',
    });
    return [
      { group_id: 'image', group_name: '常用套餐', packages: inImagePoints },
      { group_id: 'season', group_name: '限时活动', packages: [soldOut] },
      { group_id: 'video', group_name: '常用套餐', packages: inVideoPoints },
    ];
  };
  const payment = { qr_url: `${mediaAddress}/payment-qr.png`, account: 'Pelorin 收款账户' };

  // This reply has no frame: the settings of the page stand beside its packages.
  app.get('/client/recharge/packages', (c) =>
    c.json({
      success: true,
      support_wechat: 'pelorin-support',
      support_qq: '800000123',
      groups: groups().map((group) => ({
        ...group,
        packages: group.packages.map((offered) => ({ ...offered, payment: { ...payment, amount: offered.amount } })),
      })),
    }),
  );

  app.post('/client/recharge/requests', async (c) => {
    const id = text((await bodyOf(c)).package_id);
    const isOffered = groups().some(({ packages }) => packages.some((offered) => offered.package_id === id));
    return isOffered ? data(c, { success: true, package_id: id }) : refuse(404, '套餐不存在');
  });
}
