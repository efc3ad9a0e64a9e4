/*
 * Shows the image balance, the video balance and today's use in a footer, worked out from the
 * session on each render, so new figures need a new session from the parent.
 */
import { imageRemainingBalance, type LoginSession, videoRemainingBalance } from '../../core/base/login-session.ts';
import { formatExactPoints, pointsLabel } from '../../core/tasks/points.ts';
import s from './bottom-usage-bar.module.css';

export function BottomUsageBar({ session }: { session: LoginSession }) {
  // The first text of a pair is also its React key and must stay distinct.
  const amounts = [
    ['图片余额：', pointsLabel(imageRemainingBalance(session))],
    ['视频余额：', pointsLabel(videoRemainingBalance(session))],
    ['今日已用：', `${formatExactPoints(session.today_used)} 点`],
  ];
  return (
    <footer className={s.bar}>
      <b>消耗情况</b>
      {amounts.map(([label, amount]) => (
        <span key={label}>
          {label}
          <b className="num">{amount}</b>
        </span>
      ))}
    </footer>
  );
}
