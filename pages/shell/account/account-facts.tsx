/*
 * Turns a sign-in session into an ordered list of label and value texts and shows it in two
 * columns. accountFacts does the wording without rendering, so it can be called and checked by
 * itself, and the component only decides which values are set as points. A null session and one
 * with missing fields take the same path through optional chaining, so the rows stay the same and
 * just their values fall back.
 */
import { imageRemainingBalance, type LoginSession, videoRemainingBalance } from '../../core/base/login-session.ts';
import { formatExactPoints, pointsLabel } from '../../core/tasks/points.ts';
import { Facts, Points } from '../../ui/index.ts';
import { permissionSummary } from './permission-summary.ts';

const notSignedIn = '未登录';
const roleNames = { main: '主账号', sub: '子账号' };

const points = (amount: unknown) => `${formatExactPoints(amount)} 点`;

/** 0 is a limit too: nothing may be spent. */
const limit = (amount: unknown) => (amount === null || amount === undefined ? '不限制' : points(amount));

/** The day of a time, whatever its zone; a text that is no time stays. */
export function formatDateOnly(time: string): string {
  const text = String(time).trim();
  // A written day is taken as it stands, without moving it to another zone:
  // '2026-03-18T23:59:00+08:00' gives '2026-03-18'.
  const day = /\d{4}-\d{2}-\d{2}/.exec(text)?.[0];
  if (day || !text) return day ?? '';
  const date = new Date(text);
  // UTC keeps the result the same on every computer: 'Wed, 18 Mar 2026 23:00:00 GMT' stays the
  // 18th even where local time is already the 19th. A text that cannot be parsed comes back
  // untrimmed.
  return Number.isNaN(date.getTime()) ? time : date.toISOString().slice(0, 10);
}

export function accountFacts(session: Partial<LoginSession> | null) {
  return [
    { label: '当前登录', value: session?.actor_user_name || notSignedIn },
    { label: '账号类型', value: (session?.role && roleNames[session.role]) || notSignedIn },
    { label: '主账号', value: session?.billing_account_name || notSignedIn },
    { label: '当前权限', value: permissionSummary(session?.permissions) },
    { label: '图片余额', value: pointsLabel(imageRemainingBalance(session)) },
    { label: '视频余额', value: pointsLabel(videoRemainingBalance(session)) },
    { label: '视频点有效期至', value: session?.video_valid_until ? formatDateOnly(session.video_valid_until) : '—' },
    { label: '今日已用', value: points(session?.today_used) },
    { label: '单日上限', value: limit(session?.daily_point_limit) },
    { label: '单次上限', value: limit(session?.single_task_point_limit) },
  ];
}

/** What the service reports about the signed-in account. */
export function AccountFacts({ session }: { session: LoginSession | null }) {
  // Only digits and dots followed by " 点" are set as Points, so "--" and "不限制" stay plain text.
  return (
    <Facts
      twoColumns
      items={accountFacts(session).map(({ label, value }) => ({
        label,
        value: /^[\d.]+ 点$/.test(value) ? <Points>{value}</Points> : value,
      }))}
    />
  );
}
