/*
 * Lists earlier videos in a fold, with a button that reads them again and a way to load older
 * ones. It keeps no state of its own: records come from `view`, and each button hands its record
 * back to `work`.
 */
import { localTimeText } from '../core/base/local-time.ts';
import { readFirstText } from '../core/base/read-first.ts';
import { Button, Fold, Wall } from '../ui/index.ts';
import { ownTaskId } from './history.ts';
import { OlderTasks } from './older-tasks.tsx';
import s from './presenter.module.css';
import type { StepProps } from './step-props.ts';
import { type TaskRecord, taskIdOf } from './tasks/task-record.ts';
import { VideoCard } from './video-card.tsx';

/** Under the results of every step. Closed, it holds no film. */
export function HistoryFold({ work, view, accessToken }: Omit<StepProps, 'onStep'>) {
  // An empty history doesn't mean that nothing is left. If the seller has removed all 50 of the
  // newest page, `older.videos` is still true, and the way to older tasks has to stay in place of
  // the empty text.
  const { history, busy, older } = view;
  return (
    <div className={s.history}>
      <Fold title="历史记录" summary={history.length > 0 && `${history.length} 条`} lazy>
        <div className={s.line}>
          <span className="hint">查看、保存或再次使用已生成的内容</span>
          <Button
            size="xs"
            busy={busy === 'history' && '刷新中'}
            disabled={!accessToken || (busy !== undefined && busy !== 'history')}
            onClick={work.reloadVideos}
          >
            刷新历史
          </Button>
        </div>
        {history.length === 0 && !older.videos ? (
          <p className="hint">暂无历史记录</p>
        ) : (
          <div className={s.films}>
            <Wall min={260}>
              {history.map((record, index) => (
                <VideoCard
                  key={taskIdOf(record) || index}
                  title={titleOf(record, index + 1)}
                  record={record}
                  accessToken={accessToken}
                  fileId={() => ownTaskId(record) || `record-${index + 1}`}
                  media={['play', 'video', 'audio', 'subtitle']}
                  actions={<HistoryActions work={work} record={record} />}
                >
                  <p className="num">{localTimeText(readFirstText(record, timeKeys))}</p>
                </VideoCard>
              ))}
            </Wall>
            <OlderTasks of="视频" work={work} view={view} />
          </div>
        )}
      </Fold>
    </div>
  );
}

/**
 * Creation stands before the last update, so that a later change of the task doesn't move the time
 * shown.
 */
const timeKeys = ['created_at', 'createdAt', 'updated_at', 'updatedAt'];

/**
 * The number counts from 1 and is the last resort: the third record without a title or id reads
 * `record-3`.
 */
const titleOf = (record: TaskRecord, number: number) =>
  readFirstText(record, ['title', 'name', 'script_summary']) || taskIdOf(record) || `record-${number}`;

/**
 * None of these orders a video. 重新生成 only fills in the form and withdraws the consent, so paying
 * takes another press.
 */
function HistoryActions({ work, record }: Pick<StepProps, 'work'> & { record: TaskRecord }) {
  return (
    <>
      <Button kind="quiet" size="xs" onClick={() => work.copyHistoryScript(record)}>
        复制文案
      </Button>
      <Button kind="quiet" size="xs" onClick={() => work.refillFromHistory(record)}>
        重新生成
      </Button>
      <Button kind="quiet" size="xs" danger onClick={() => work.hideHistoryRecord(record)}>
        删除
      </Button>
    </>
  );
}
