/** An amount of points as the service writes it: a number or a decimal text. */
export type PointAmount = number | string | null;

/** The service's reply to a sign-in. It lives in memory only and is never written into a store. */
export interface LoginSession {
  access_token: string;
  actor_user_id: number;
  actor_user_name?: string;
  role?: 'main' | 'sub';
  billing_account_id?: number | string;
  billing_account_name?: string;
  image_remaining_balance?: PointAmount;
  billing_account_balance?: PointAmount;
  video_remaining_balance?: PointAmount;
  video_valid_until?: string;
  today_used?: PointAmount;
  /** Null: no limit. */
  daily_point_limit?: PointAmount;
  /** Null: no limit. */
  single_task_point_limit?: PointAmount;
  /** Workspace keys; "*" stands for all of them. Absent: not known yet. */
  permissions?: string[];
  next_check_after_seconds?: number;
}

type Balances = Pick<LoginSession, 'image_remaining_balance' | 'billing_account_balance' | 'video_remaining_balance'>;

export function imageRemainingBalance(session: Balances | null | undefined): PointAmount | undefined {
  return session?.image_remaining_balance ?? session?.billing_account_balance;
}

export function videoRemainingBalance(session: Balances | null | undefined): PointAmount | undefined {
  return session?.video_remaining_balance;
}
