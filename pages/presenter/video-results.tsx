/*
 * Lists the video tasks as cards, newest first, with the points and task id of each. The current
 * video gets a card of its own in front as long as the list does not hold its id; once it does,
 * that card gives way to the listed one. The empty state needs all three sources to be empty: the
 * list, the current video and older.videos.
 */
import { Clapperboard } from 'lucide-react';
import { Button, Empty, SectionHead, Wall } from '../ui/index.ts';
import { OlderTasks } from './older-tasks.tsx';
import s from './presenter.module.css';
import type { StepProps } from './step-props.ts';
import {
  chargedPointsOf,
  estimatedPointsOf,
  isVideoTask,
  newestFirst,
  requestIdOf,
  type TaskRecord,
  taskIdOf,
} from './tasks/task-record.ts';
import { VideoCard } from './video-card.tsx';

export function VideoResults({ work, view, accessToken }: StepProps) {
  const { currentVideo, busy, older } = view;
  const videos = newestFirst(view.videos.filter(isVideoTask));
  // Matched by task id, since the current video and the listed record may be different objects for
  // the same task.
  const isListed = videos.some((video) => taskIdOf(video) === currentVideo?.id);
  const standsAlone = currentVideo && !isListed;
  // Titles count by position, so the newest is 视频 1 and the numbers shift when another arrives.
  // The key prefers the request id: a record that has one keeps its card mounted when its task id
  // comes later. A listed file is named by task id, or by position such as '3' without one; the
  // card of the current video falls back to the name it is offered.
  return (
    <>
      <div className={s.head}>
        <SectionHead
          title="视频结果"
          note={`${videos.length} 条`}
          end={
            <Button
              size="xs"
              busy={busy === 'history' && '刷新中'}
              disabled={!accessToken || (busy !== undefined && busy !== 'history')}
              onClick={work.reloadVideos}
            >
              刷新结果
            </Button>
          }
        />
      </div>
      {videos.length === 0 && !standsAlone && !older.videos ? (
        <Empty icon={Clapperboard} title="视频会显示在这里">
          选好音频和人物图片后，点击生成视频。
        </Empty>
      ) : (
        <section aria-label="视频任务列表" className={s.films}>
          <Wall min={260}>
            {standsAlone && (
              <VideoCard
                title="当前任务"
                record={currentVideo.record}
                accessToken={accessToken}
                fileId={(offer) => currentVideo.id || offer}
                media={['video', 'audio', 'subtitle', 'cover']}
              >
                <VideoFacts record={currentVideo.record} id={currentVideo.id} />
              </VideoCard>
            )}
            {videos.map((video, index) => (
              <VideoCard
                key={requestIdOf(video) || taskIdOf(video)}
                title={`视频 ${index + 1}`}
                record={video}
                accessToken={accessToken}
                fileId={() => taskIdOf(video) || String(index + 1)}
                media={['video', 'subtitle', 'cover']}
              >
                <VideoFacts record={video} id={taskIdOf(video)} />
              </VideoCard>
            ))}
          </Wall>
          <OlderTasks of="视频" work={work} view={view} />
        </section>
      )}
    </>
  );
}

/**
 * An empty id means that the service has not named the task yet, and a waiting text stands in for
 * it. Points that are missing show as '-'.
 */
function VideoFacts({ record, id }: { record: TaskRecord; id: string }) {
  return (
    <>
      <p>
        <span className="code cut" title={id}>
          {id || '等待任务编号'}
        </span>
      </p>
      <p className="num">
        <span>{`预计点数：${estimatedPointsOf(record) || '-'}`}</span>
        <span>{`最终扣点：${chargedPointsOf(record) || '-'}`}</span>
      </p>
    </>
  );
}
